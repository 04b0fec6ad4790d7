#include "client/retail/bill/BillPrice.h"

#include "client/promotions/kinds/PromotionKind.h"
#include "platform/data/Format.h"
#include "platform/data/Rounding.h"

#include <limits>

using namespace Qt::StringLiterals;

namespace {

// --- what one article costs: rules in their order; each may change what the ones before have found ---

// A share of a price without the dust of its last binary digits.
double share(double price, double percent) { return rounded(price * percent / 100, 5); }

void takeMemberPrices(Tariff &tariff, const Taken &taken, bool lowestWins)
{
    const Article &article = taken.article;
    if (!taken.buyer.isMember())
        return;
    const auto take = [&](double price, const QString &text) {
        const bool isLower = article.memberPrice > 0 && article.memberPrice < price && lowestWins;
        tariff.take(isLower ? article.memberPrice : price, MemberPrice, text);
    };
    if (article.dayPrice > 0)
        take(article.dayPrice, u"会员日折扣"_s);
    if (taken.buyer.rate != 100 && article.joinsCardRate)
        take(share(article.listPrice, taken.buyer.rate), u"会员折扣价"_s);
}

// So many pieces are cheap. The others cost what they always do, and what comes back was a cheap one.
void takeLimit(Tariff &tariff, const Taken &taken, const Limit &limit, const QString &text)
{
    tariff.take(taken.usualPrice);
    tariff.takeFirst(std::max(limit.quantity - limit.bought, 0.0), limit.price, MemberLimit, text, true);
}

// Pieces that the card has got at a low price before the last line.
double boughtBefore(const Taken &taken, const Limit &limit)
{
    return limit.bought + std::clamp(taken.loose() - taken.last, 0.0, std::max(limit.quantity - limit.bought, 0.0));
}

void takeDayLimit(Tariff &tariff, const Taken &taken)
{
    const std::optional<Limit> &limit = taken.article.dayLimit;
    if (!taken.buyer.isMember() || !limit || taken.loose() == 0)
        return;
    const QString so
        = u"此商品已购过：%1个,限购:%2"_s.arg(formatted(boughtBefore(taken, *limit)), formatted(limit->quantity));
    if (limit->bought + taken.loose() > limit->quantity)
        tariff.warnings += so + u"，超出限购数量，将恢复原价!"_s;
    else
        tariff.hint = u"会员限购商品,"_s + so;
    takeLimit(tariff, taken, *limit, u"会员限购价"_s);
}

// Of an article's promotions the lowest kind counts, and of that kind the newest. One whose time is over, or still to
// come, hides none that runs.
void takePromotion(Tariff &tariff, const Taken &taken)
{
    const QList<Promotion> &all = taken.article.promotions;
    if (all.isEmpty())
        return;
    const auto runs = std::ranges::find_if(all, [&](const Promotion &each) {
        return each.kind == all.first().kind
            && (each.kind != TimeLimited || (each.from <= taken.time && taken.time <= each.until));
    });
    Promotion offer = runs == all.end() ? all.first() : *runs;
    const PromotionKind &kind = promotionKind(offer.kind);
    if (offer.price <= 0 && !kind.mayBeFree) // nobody has made a price
        offer.price = tariff.steps.last().price;
    if (kind.price)
        kind.price(tariff, offer, taken);
}

void takeDaysLimit(Tariff &tariff, const Taken &taken)
{
    const std::optional<Limit> &limit = taken.article.daysLimit;
    if (!limit || taken.loose() == 0)
        return;
    if (!taken.buyer.isMember()) {
        tariff.warnings += u"会员限购商品，非会员不能享受限购价,按零售价购买!"_s;
        return tariff.take(taken.article.listPrice);
    }
    const double before = boughtBefore(taken, *limit);
    if (limit->bought >= limit->quantity && taken.loose() > 0) {
        tariff.warnings += u"最近购买日期:%1,不符合限购天数:%2天,将恢复原价!"_s.arg(limit->lastBought).arg(limit->days);
    } else {
        tariff.hint = u"[新]此商品正在执行会员限购,限购天数:%1天,限购数量为:%2,已购买数量为:%3"_s.arg(limit->days)
                          .arg(formatted(limit->quantity), formatted(before));
        if (limit->bought + taken.loose() > limit->quantity)
            tariff.warnings += u"限购数量为%1,超出将按%2购买!"_s.arg(
                formatted(limit->quantity), before > limit->bought ? u"原价"_s : u"零售价"_s);
    }
    takeLimit(tariff, taken, *limit, u"[新]会员限购促销价"_s);
}

void takeDoctorPrice(Tariff &tariff, const Taken &taken)
{
    const double rate = taken.buyer.doctorRate.value_or(100);
    if (taken.article.isHerb && rate > 0 && rate != 100)
        tariff.take(share(taken.article.listPrice, rate), DoctorPrice, u"医师促销价"_s);
}

void takeSpecialPrice(Tariff &tariff, const Taken &taken)
{
    if (!taken.article.isSpecial)
        return;
    tariff.hint = u"此商品为特价商品,请注意"_s;
    tariff.take(taken.article.listPrice, SpecialPrice, u"商品特价"_s);
}

Tariff tariffOf(const Taken &taken, bool lowestMemberPriceWins)
{
    Tariff tariff;
    tariff.take(taken.usualPrice);
    takeMemberPrices(tariff, taken, lowestMemberPriceWins);
    for (const auto take : { takeDayLimit, takePromotion, takeDaysLimit, takeDoctorPrice, takeSpecialPrice })
        take(tariff, taken);
    return tariff;
}

// --- and the whole bill ---

class Pricing
{
public:
    Pricing(QList<Item> items, const Terms &terms)
        : m_items(items)
        , m_terms(terms)
        , m_lines(items.size())
    {
        takeBundles();
        QMap<QString, QList<qsizetype>> articles, rewards; // these hang on what the others cost
        for (qsizetype i = 0; i < m_items.size(); ++i) {
            const QList<Promotion> offers = articleOf(i).promotions;
            const bool isReward = !offers.isEmpty() && promotionKind(offers.first().kind).isReward;
            (isReward ? rewards : articles)[m_items[i].article] += i;
        }
        for (const auto &part : { articles, rewards })
            for (auto each = part.cbegin(); each != part.cend(); ++each)
                takeArticle(each.key(), each.value());
        for (const QList<Priced> &lines : std::as_const(m_lines))
            m_bill.lines += lines;
    }

    BillPrice bill() const { return m_bill; }

private:
    Article articleOf(qsizetype item) const { return m_terms.articles.value(m_items[item].article); }

    void add(qsizetype item, double pieces, double price, int kind, const QString &text, double limited = 0)
    {
        pieces = rounded(pieces); // 0.3 less 0.1 is 0.2
        if (pieces == 0)
            return;
        const Article article = articleOf(item);
        // What the doctor says is what these herbs are listed at, so that the line shows no discount.
        m_lines[item] += { item, pieces, price, kind == DoctorPrice ? price : article.listPrice, kind, text, limited };
        if (!article.isSpecial && kind != SpendAndGet)
            m_spent += m_lines[item].last().worth();
    }

    // Their price is for all of their articles together. Pieces that lack the others are taken alone.
    void takeBundles()
    {
        QMap<QString, QMap<QString, double>> pieces; // by scheme and article
        for (const Item &item : std::as_const(m_items))
            pieces[item.bundle][item.article] += item.pieces;
        for (qsizetype i = 0; i < m_items.size(); ++i) {
            Item &item = m_items[i];
            const QMap<QString, BundlePart> parts = articleOf(i).bundles.value(item.bundle);
            double whole = parts.isEmpty() ? 0 : std::numeric_limits<double>::infinity();
            for (auto part = parts.cbegin(); part != parts.cend(); ++part)
                whole = std::min(whole, std::floor(pieces[item.bundle].value(part.key()) / part->pieces));
            double &taken = m_bundled[item.bundle][item.article];
            const BundlePart part = parts.value(item.article);
            const double bundled = std::clamp(whole * part.pieces - taken, 0.0, std::max(item.pieces, 0.0));
            taken += bundled;
            item.pieces = rounded(item.pieces - bundled);
            add(i, bundled, item.price.value_or(part.price), Bundle, u"捆绑促销价"_s);
        }
    }

    void takeArticle(const QString &name, const QList<qsizetype> &places)
    {
        const Article article = m_terms.articles.value(name);
        Taken taken{ .article = article,
            .buyer = m_terms.buyer,
            .time = m_terms.time,
            .givesPartsOfGifts = m_terms.givesPartsOfGifts,
            .usualPrice = usualPrice(article, m_terms.buyer) };
        qsizetype last = -1;
        for (const qsizetype i : places) {
            const Item &item = m_items[i];
            if (item.price)
                add(i, item.pieces, *item.price, *item.price > 0 ? ListPrice : Gift,
                    *item.price > 0 ? QString() : u"赠品0元"_s);
            if (item.pieces == 0 || item.price == 0)
                continue;
            taken.pieces = rounded(taken.pieces + item.pieces);
            taken.priced += item.price ? item.pieces : 0;
            taken.leftOver += item.bundle.isEmpty() ? 0 : item.pieces;
            taken.last = item.price ? taken.last : item.pieces;
            taken.isOpen = item.isOpen && !item.price;
            last = i;
        }
        taken.spent = m_spent;
        const Tariff tariff = tariffOf(taken, m_terms.lowestMemberPriceWins);
        double from = 0;
        for (const qsizetype i : places) {
            Item &item = m_items[i];
            if (item.isOpen && tariff.wanted > 0)
                item.pieces = tariff.wanted;
            if (!item.price)
                from = cut(i, tariff, from);
            else if (const Tariff::Step &step = tariff.steps.first();
                     !m_lines[i].isEmpty() && item.price > 0 && promotionKind(step.kind).mayBeChanged) {
                m_lines[i].last().kind = step.kind;
                m_lines[i].last().text = step.text;
            }
        }
        if (tariff.gifts > 0)
            m_bill.gifts += { last, tariff.gifts, 0, article.listPrice, Gift, u"赠品0元"_s };
        m_bill.tariffs[name] = tariff;
    }

    // The pieces of an item lie behind those of the same article before; what comes back goes the same way back. Those
    // that one rule has priced make a line, at what a piece costs on average.
    double cut(qsizetype item, const Tariff &tariff, double from)
    {
        const double until = from + m_items[item].pieces;
        double pieces = 0, worth = 0, limited = 0, begin = -std::numeric_limits<double>::infinity();
        for (qsizetype i = 0; i < tariff.steps.size(); ++i) {
            const Tariff::Step &step = tariff.steps[i];
            const double part = std::clamp(until, begin, step.until) - std::clamp(from, begin, step.until);
            begin = step.until;
            pieces += part;
            worth += part * step.price;
            limited += step.isLimited ? part : 0;
            if (i + 1 < tariff.steps.size() && tariff.steps[i + 1].kind == step.kind)
                continue;
            add(item, pieces, pieces == 0 ? 0 : rounded(worth / pieces, 5), step.kind, step.text, rounded(limited));
            pieces = worth = limited = 0;
        }
        return until;
    }

    QList<Item> m_items; // without what belongs to bundles
    const Terms &m_terms;
    QList<QList<Priced>> m_lines; // of each item
    QMap<QString, QMap<QString, double>> m_bundled;
    double m_spent = 0;
    BillPrice m_bill;
};

} // namespace

double Priced::worth() const { return rounded(price * pieces); }

BillPrice priceOf(QList<Item> items, const Terms &terms) { return Pricing(items, terms).bill(); }

double usualPrice(const Article &article, const Buyer &buyer)
{
    return buyer.isMember() && article.memberPrice > 0 ? article.memberPrice : article.listPrice;
}

bool isFixed(int kind)
{
    const PromotionKind &promotion = promotionKind(kind);
    return promotion.kind == kind && kind != ListPrice ? !promotion.mayBeChanged : kind >= MemberLimit;
}
