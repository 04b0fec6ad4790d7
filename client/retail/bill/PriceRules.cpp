#include "client/retail/bill/PriceRules.h"

#include "client/retail/bill/Refusals.h"
#include "platform/data/Format.h"
#include "platform/data/Rounding.h"

#include <cmath>

using namespace Qt::StringLiterals;

namespace {

using Rule = void (*)(PricedLine &, const PriceFacts &);

QString shown(double number) { return formatted(number); }

// A share of a price without the dust of its last binary digits.
double share(double price, double percent) { return rounded(price * percent / 100, 5); }

// What a piece costs in a line of which some pieces have another price.
double mixed(const PricedLine &line, double pieces, double price, double otherPrice)
{
    return pieces == line.quantity
        ? price
        : rounded((pieces * price + (line.quantity - pieces) * otherPrice) / line.quantity, 5);
}

void take(PricedLine &line, double price, int kind, const QString &text)
{
    if (line.isPriceKept)
        return;
    line.price = price;
    line.kind = kind;
    line.kindText = text;
}

void fallBack(PricedLine &line, const QString &warning)
{
    if (!line.isPriceKept)
        line.warnings += warning;
    take(line, line.memberFallback(), ListPrice, {});
}

// --- members ---

void takeForMembers(PricedLine &line, const PriceFacts &facts, double price, const QString &text)
{
    const bool isLower = line.hasMemberPrice && line.memberPrice < price && facts.offers.lowestMemberPriceWins;
    take(line, isLower ? line.memberPrice : price, MemberPrice, text);
}

void memberDay(PricedLine &line, const PriceFacts &facts)
{
    if (facts.buyer.isMember() && facts.offers.isMemberDay && line.joinsMemberDay && line.dayPrice > 0)
        takeForMembers(line, facts, line.dayPrice, u"会员日折扣"_s);
}

void cardRate(PricedLine &line, const PriceFacts &facts)
{
    if (facts.buyer.isMember() && facts.buyer.rate != 100 && line.joinsCardRate)
        takeForMembers(line, facts, share(line.listPrice, facts.buyer.rate), u"会员折扣价"_s);
}

void dayLimit(PricedLine &line, const PriceFacts &facts)
{
    const std::optional<DayLimit> &limit = facts.offers.dayLimit;
    if (!facts.buyer.isMember() || !limit)
        return;
    const double before = limit->bought + line.limited;
    const QString so = u"此商品已购过：%1个,限购:%2"_s.arg(shown(before), shown(limit->quantity));
    if (before + line.quantity > limit->quantity)
        return fallBack(line, so + u"，超出限购数量，将恢复原价!"_s);
    line.hint = u"会员限购商品,"_s + so;
    take(line, limit->price, MemberLimit, u"会员限购价"_s);
}

// --- promotions: of an article's several, the lowest kind counts ---

void takePromotion(PricedLine &line, const Promotion &offer, const QString &text)
{
    take(line, offer.price, offer.kind, text);
    line.kindText = text;
}

void timeLimited(PricedLine &line, const Promotion &offer, const PriceFacts &facts)
{
    if (facts.now < offer.from || facts.now > offer.until)
        return;
    line.hint = u"此商品正在执行限时促销..."_s;
    takePromotion(line, offer, u"限时促销价"_s);
}

void quantityLimited(PricedLine &line, const Promotion &offer)
{
    const double total = line.others + line.quantity;
    if (total > offer.quantity)
        throw Withdrawn(
            u"单次销售数量为:%1,不能大于限购数量，限购数量为：%2"_s.arg(shown(total), shown(offer.quantity)));
    line.hint = u"此商品正在执行限量促销，限购数量为:"_s + shown(offer.quantity);
    takePromotion(line, offer, u"限量促销价"_s);
}

void buyAndGet(PricedLine &line, const Promotion &offer)
{
    if (offer.quantity <= 0 || line.paid + line.quantity < offer.quantity)
        return;
    line.hint = u"此商品正在执行买赠促销"_s;
    takePromotion(line, offer, u"买赠促销价"_s);
    line.kind = BuyAndGet;
}

// This article is the gift, at a price.
void spendAndGet(PricedLine &line, const Promotion &offer)
{
    const double earned = offer.amount <= 0 ? 0 : std::floor(line.spent / offer.amount) - line.rewardsBefore;
    if (earned <= 0 || (line.isQuantityKept && line.quantity > earned))
        return;
    if (!line.isPriceKept && !line.isQuantityKept)
        line.quantity = earned;
    takePromotion(line, offer, u"满送促销价"_s);
    line.hint = u"本次消费金额累计满:%1元,加:%2元,送 %3 %4个"_s.arg(
        shown(offer.amount), shown(offer.price), offer.name, shown(line.quantity));
}

void everySecondHalf(PricedLine &line, const Promotion &offer)
{
    if (line.quantity < 1)
        return;
    line.hint = u"此商品正在执行促销买多逢偶数半价"_s;
    const double seconds = double(qint64(line.before + line.quantity) / 2 - qint64(line.before) / 2);
    take(line, mixed(line, seconds, rounded(offer.price / 2), offer.price), EverySecondHalf, u"偶数半价"_s);
}

// Of five boxes where two save something, four cost less: those that come first.
void buyAndSave(PricedLine &line, const Promotion &offer)
{
    const qint64 needed = qint64(offer.quantity);
    if (needed <= 0)
        return;
    line.hint = u"此商品正在执行促销买X盒立减Y元"_s;
    const double complete = qint64(line.others + line.quantity) / needed * needed;
    const double saving = std::clamp(complete - line.before, 0.0, std::max(line.quantity, 0.0));
    const double reduced = std::max(offer.price - offer.amount / offer.quantity, 0.0);
    take(line, saving > 0 ? mixed(line, saving, rounded(reduced, 5), line.price) : line.price, BuyAndSave,
        u"买X盒立减Y元"_s);
}

void manyBoxes(PricedLine &line, const PriceFacts &facts)
{
    const double total = line.others + line.quantity;
    for (const Promotion &offer : facts.offers.manyBoxes) {
        if (offer.quantity > total)
            continue;
        take(line, rounded(line.listPrice * offer.rate / 100, 3), ManyBoxes,
            u"满%1盒打%2折扣"_s.arg(shown(total), shown(offer.rate)));
        line.hint = u"此商品正在执行促销"_s + line.kindText;
        return;
    }
    take(line, facts.buyer.isMember() ? line.memberFallback() : line.listPrice, ListPrice, {});
}

void promotion(PricedLine &line, const PriceFacts &facts)
{
    if (!facts.offers.promotion)
        return;
    Promotion offer = *facts.offers.promotion;
    if (offer.price <= 0 && offer.kind != SpendAndGet) // nobody has made a price; only gifts are free
        offer.price = line.price;
    switch (offer.kind) {
    case TimeLimited:
        return timeLimited(line, offer, facts);
    case QuantityLimited:
        return quantityLimited(line, offer);
    case BuyAndGet:
        return buyAndGet(line, offer);
    case SpendAndGet:
        return spendAndGet(line, offer);
    case BuyAndSave:
        return buyAndSave(line, offer);
    case EverySecondHalf:
        return everySecondHalf(line, offer);
    case ManyBoxes:
        return manyBoxes(line, facts);
    }
}

// --- what wins over promotions ---

void daysLimit(PricedLine &line, const PriceFacts &facts)
{
    const std::optional<DaysLimit> &limit = facts.offers.daysLimit;
    if (!limit || line.isPriceKept)
        return;
    if (!facts.buyer.isMember()) {
        line.warnings += u"会员限购商品，非会员不能享受限购价,按零售价购买!"_s;
        return take(line, line.listPrice, ListPrice, {});
    }
    if (limit->bought >= limit->quantity)
        return fallBack(line,
            u"最近购买日期:%1,不符合限购天数:%2天,将恢复原价!"_s.arg(limit->lastBought.toString(Qt::ISODate))
                .arg(limit->days));
    line.hint = u"[新]此商品正在执行会员限购,限购天数:%1天,限购数量为:%2,已购买数量为:%3"_s.arg(limit->days)
                    .arg(shown(limit->quantity), shown(limit->bought + line.limited));
    if (limit->bought + line.limited + line.quantity > limit->quantity)
        return fallBack(line,
            u"限购数量为%1,超出将按%2购买!"_s.arg(shown(limit->quantity), line.limited > 0 ? u"原价"_s : u"零售价"_s));
    take(line, limit->price, MemberLimit, u"[新]会员限购促销价"_s);
}

// The doctor's price is what these herbs are listed at, so that the line shows no discount.
void doctorPrice(PricedLine &line, const PriceFacts &facts)
{
    const double rate = facts.buyer.doctorRate.value_or(100);
    if (!line.isHerb || line.isPriceKept || rate <= 0 || rate == 100)
        return;
    take(line, share(line.listPrice, rate), DoctorPrice, u"医师促销价"_s);
    line.listPrice = line.price;
}

void specialPrice(PricedLine &line, const PriceFacts &)
{
    if (!line.isSpecial)
        return;
    line.hint = u"此商品为特价商品,请注意"_s;
    take(line, line.listPrice, SpecialPrice, u"商品特价"_s);
}

void bundle(PricedLine &line, const PriceFacts &)
{
    if (line.bundled > 0)
        take(line, mixed(line, line.bundled, line.bundlePrice, line.price), Bundle, u"捆绑促销价"_s);
}

} // namespace

void findPrice(PricedLine &line, const PriceFacts &facts)
{
    if (line.kind == Bundle) // its scheme says the price
        return;
    if (line.bundled > 0 && line.bundled == line.quantity)
        return bundle(line, facts);
    const bool wasReward = line.kind == SpendAndGet;
    const double wanted = line.quantity;
    if (line.kind != ListPrice)
        take(line, line.usualPrice, ListPrice, {});
    for (const Rule rule : { memberDay, cardRate, dayLimit, promotion, daysLimit, doctorPrice, specialPrice, bundle })
        rule(line, facts);
    if (wasReward && line.kind == SpendAndGet) // the customer may want fewer
        line.quantity = std::min(line.quantity, wanted);
}
