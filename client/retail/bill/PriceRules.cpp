#include "client/retail/bill/PriceRules.h"

#include "client/promotions/kinds/PromotionKind.h"
#include "platform/data/Format.h"
#include "platform/data/Rounding.h"

using namespace Qt::StringLiterals;

namespace {

using Rule = void (*)(PricedLine &, const PriceFacts &);

QString shown(double number) { return formatted(number); }

// A share of a price without the dust of its last binary digits.
double share(double price, double percent) { return rounded(price * percent / 100, 5); }

void fallBack(PricedLine &line, const QString &warning)
{
    if (!line.isPriceKept)
        line.warnings += warning;
    line.take(line.memberFallback(), ListPrice, {});
}

// --- members ---

void takeForMembers(PricedLine &line, const PriceFacts &facts, double price, const QString &text)
{
    const bool isLower = line.hasMemberPrice && line.memberPrice < price && facts.offers.lowestMemberPriceWins;
    line.take(isLower ? line.memberPrice : price, MemberPrice, text);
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

// Whether any pieces of the line get the low price, of which so many are left. The others cost what they always do.
bool fitsLimit(PricedLine &line, double left, const QString &warning)
{
    line.rest = std::max(line.quantity - std::max(left, 0.0), 0.0);
    if (line.rest > 0 && line.rest >= line.quantity) {
        line.rest = 0;
        fallBack(line, warning);
        return false;
    }
    if (line.rest > 0 && !line.isPriceKept)
        line.warnings += warning;
    return true;
}

void dayLimit(PricedLine &line, const PriceFacts &facts)
{
    const std::optional<DayLimit> &limit = facts.offers.dayLimit;
    if (!facts.buyer.isMember() || !limit)
        return;
    const double before = limit->bought + line.limited;
    const QString so = u"此商品已购过：%1个,限购:%2"_s.arg(shown(before), shown(limit->quantity));
    if (!fitsLimit(line, limit->quantity - before, so + u"，超出限购数量，将恢复原价!"_s))
        return;
    line.hint = u"会员限购商品,"_s + so;
    line.take(limit->price, MemberLimit, u"会员限购价"_s);
}

// Of an article's several promotions the lowest kind counts.
void promotion(PricedLine &line, const PriceFacts &facts)
{
    if (!facts.offers.promotion)
        return;
    Promotion offer = *facts.offers.promotion;
    const PromotionKind &kind = promotionKind(offer.kind);
    if (offer.price <= 0 && !kind.mayBeFree) // nobody has made a price
        offer.price = line.price;
    if (kind.price)
        kind.price(line, offer, facts);
}

// --- what wins over promotions ---

void daysLimit(PricedLine &line, const PriceFacts &facts)
{
    const std::optional<DaysLimit> &limit = facts.offers.daysLimit;
    if (!limit || line.isPriceKept)
        return;
    if (!facts.buyer.isMember()) {
        line.warnings += u"会员限购商品，非会员不能享受限购价,按零售价购买!"_s;
        return line.take(line.listPrice, ListPrice, {});
    }
    if (limit->bought >= limit->quantity && line.quantity > 0) // what comes back was cheap
        return fallBack(line,
            u"最近购买日期:%1,不符合限购天数:%2天,将恢复原价!"_s.arg(limit->lastBought.toString(Qt::ISODate))
                .arg(limit->days));
    line.hint = u"[新]此商品正在执行会员限购,限购天数:%1天,限购数量为:%2,已购买数量为:%3"_s.arg(limit->days)
                    .arg(shown(limit->quantity), shown(limit->bought + line.limited));
    const QString usual = line.limited > 0 ? u"原价"_s : u"零售价"_s;
    if (!fitsLimit(line, limit->quantity - limit->bought - line.limited,
            u"限购数量为%1,超出将按%2购买!"_s.arg(shown(limit->quantity), usual)))
        return;
    line.take(limit->price, MemberLimit, u"[新]会员限购促销价"_s);
}

// The doctor's price is what these herbs are listed at, so that the line shows no discount.
void doctorPrice(PricedLine &line, const PriceFacts &facts)
{
    const double rate = facts.buyer.doctorRate.value_or(100);
    if (!line.isHerb || line.isPriceKept || rate <= 0 || rate == 100)
        return;
    line.take(share(line.listPrice, rate), DoctorPrice, u"医师促销价"_s);
    line.listPrice = line.price;
}

void specialPrice(PricedLine &line, const PriceFacts &)
{
    if (!line.isSpecial)
        return;
    line.hint = u"此商品为特价商品,请注意"_s;
    line.take(line.listPrice, SpecialPrice, u"商品特价"_s);
}

} // namespace

void findPrice(PricedLine &line, const PriceFacts &facts)
{
    if (line.kind == Bundle) // its scheme says the price
        return;
    if (line.bundled > 0) {
        line.rest = line.quantity - line.bundled;
        line.quantity = line.bundled;
        return line.take(line.bundlePrice, Bundle, u"捆绑促销价"_s);
    }
    if (line.kind != ListPrice)
        line.take(line.usualPrice, ListPrice, {});
    for (const Rule rule : { memberDay, cardRate, dayLimit, promotion, daysLimit, doctorPrice, specialPrice })
        rule(line, facts);
    if ((line.kind != MemberLimit && line.kind != SpendAndGet) || line.isPriceKept)
        line.rest = 0;
    line.quantity -= line.rest;
}

bool dependsOnOthers(int kind) { return promotionKind(kind).countsOthers; }

bool isFixed(int kind)
{
    const PromotionKind &promotion = promotionKind(kind);
    return promotion.kind == kind && kind != ListPrice ? !promotion.mayBeChanged : kind >= MemberLimit;
}
