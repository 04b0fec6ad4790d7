#include "client/retail/bill/BillPrice.h"

#include "client/promotions/kinds/PromotionKind.h"
#include "platform/data/Format.h"
#include "platform/data/Rounding.h"

#include <limits>

using namespace Qt::StringLiterals;

namespace {

constexpr double everything = std::numeric_limits<double>::infinity();

// --- what one article costs: rules in their order; each may change what the ones before have found ---

// What comes back without its receipt brings the least that it may have cost beside others, a gift among them.
void takeLeast(Tariff &tariff, const Tariff &usual, const Promotion &offer, Taken taken)
{
    const double back = -taken.loose();
    double needed = 2, least = tariff.worth(-back) / -back;
    for (const Promotion &each : taken.article.promotions)
        needed = std::max(needed, 2 * each.quantity - 1); // as the last of several for which there was a gift
    if (const std::optional<Limit> &limit = taken.article.dayLimit) // these were cheap alone, and the next ones aren't
        needed += limit->quantity;
    taken.priced = 0;
    taken.spent = offer.amount * (back + needed);
    const auto sold = [&](double pieces) {
        Tariff sold = usual;
        taken.pieces = pieces;
        promotionKind(offer.kind).price(sold, offer, taken);
        return sold;
    };
    for (double more = 0; more <= needed; ++more) {
        const Tariff all = sold(back + more);
        if (!all.refusal.isEmpty()) // nobody gets so many
            break;
        const double price = std::max(all.worth(back + more) - sold(more).worth(more), 0.0) / back,
                     withGifts = price * (back + more) / (back + more + all.gifts);
        if (rounded(withGifts, 5) < rounded(least, 5)) {
            least = withGifts;
            tariff.take(rounded(least, 5), offer.kind, all.steps.first().text);
        }
    }
}

// Of an article's promotions the lowest kind counts, and of that kind the newest.
void takePromotion(Tariff &tariff, const Taken &taken)
{
    if (taken.article.promotions.isEmpty())
        return;
    Promotion offer = taken.article.promotions.first();
    const PromotionKind &kind = promotionKind(offer.kind);
    if (offer.price <= 0 && !kind.mayBeFree) // nobody has made a price
        offer.price = tariff.steps.last().price;
    if (kind.startsAtListPrice) // the article may have become cheaper since
        offer.price = std::min(offer.price, taken.article.listPrice);
    if (!kind.price)
        return;
    const Tariff usual = tariff;
    kind.price(tariff, offer, taken);
    if (taken.loose() < 0)
        takeLeast(tariff, usual, offer, taken);
}

void takeDoctorPrice(Tariff &tariff, const Taken &taken)
{
    const double rate = taken.buyer.doctorRate.value_or(100);
    if (!taken.article.isHerb || rate <= 0 || rate == 100)
        return;
    const double price = rounded(taken.article.listPrice * rate / 100, 5);
    tariff.take(price, DoctorPrice, u"医师促销价"_s);
    tariff.steps.last().listPrice = price; // so that the line shows no discount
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

// Who brings something back without a card may have shown one when he bought it.
void takeLeastOfMembers(Tariff &tariff, Taken taken, bool lowestMemberPriceWins)
{
    if (taken.buyer.isMember())
        return;
    const double back = taken.loose();
    taken.buyer.cardId = u"any"_s;
    taken.usualPrice = usualPrice(taken.article, taken.buyer);
    const Tariff members = tariffOf(taken, lowestMemberPriceWins);
    if (const double price = rounded(members.worth(back) / back, 5); price * back > tariff.worth(back))
        tariff.take(price, ListPrice, members.steps.first().text);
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
        for (const Item &item : std::as_const(m_items))
            m_lying[item.article] += item.pieces;
        takeBundles();
        QMap<QString, QList<qsizetype>> articles, rewards; // these hang on what the others cost
        for (qsizetype i = 0; i < m_items.size(); ++i) {
            const QList<Promotion> &offers = articleOf(m_items[i].article).promotions;
            const bool isReward = !offers.isEmpty() && promotionKind(offers.first().kind).isReward;
            (isReward ? rewards : articles)[m_items[i].article] += i;
        }
        for (const auto &part : { articles, rewards })
            for (auto each = part.cbegin(); each != part.cend(); ++each)
                takeArticle(each.key(), each.value());
        for (const QList<Priced> &lines : std::as_const(m_lines))
            m_bill.lines += lines;
        takeRebates();
    }

    BillPrice bill() const { return m_bill; }

private:
    const Article &articleOf(const QString &name) const
    {
        static const Article unknown;
        const auto article = m_terms.articles.constFind(name);
        return article == m_terms.articles.cend() ? unknown : *article;
    }

    void takeBundles()
    {
        QMap<QString, QMap<QString, double>> before;
        for (const Bundled &part : bundledPieces(m_items, m_terms.articles)) {
            Item &item = m_items[part.item];
            double &from = before[item.bundle][item.article];
            add(part.item, part.tariff, from, from + part.pieces);
            from += part.pieces;
            item.pieces = rounded(item.pieces - part.pieces);
        }
    }

    // What lay there before the card costs what it did. Beside the others it counts like what the cashier has priced;
    // where the card makes no difference all pieces are alike.
    void takeWithoutCard(const Article &article, const QList<qsizetype> &places)
    {
        if (std::ranges::none_of(places, [this](qsizetype i) { return m_items[i].ignoresCard; }))
            return;
        Taken taken{ .article = article,
            .buyer = m_terms.buyer,
            .givesPartsOfGifts = m_terms.givesPartsOfGifts,
            .usualPrice = usualPrice(article, m_terms.buyer),
            .spent = m_spent };
        for (const qsizetype i : places) {
            Item &item = m_items[i];
            item.ignoresCard = item.ignoresCard && !item.price;
            taken.pieces += item.price == 0 ? 0 : item.pieces;
            taken.priced += item.price == 0 || item.ignoresCard ? 0 : item.pieces;
        }
        Taken before = taken;
        before.buyer = { .doctorRate = m_terms.buyer.doctorRate };
        before.usualPrice = usualPrice(article, before.buyer);
        Tariff tariff = tariffOf(before, places);
        const double all = taken.loose();
        const bool isApart = rounded(tariff.worth(all) - tariffOf(taken, places).worth(all)) != 0;
        for (const qsizetype i : places)
            m_items[i].ignoresCard = m_items[i].ignoresCard && isApart;
        place(places, tariff, true);
    }

    void place(const QList<qsizetype> &places, Tariff &tariff, bool ignoresCard)
    {
        const Article &article = articleOf(m_items[places.first()].article);
        double from = 0, begin = 0, rate = m_items[places.first()].rate;
        for (const qsizetype i : places) {
            Item &item = m_items[i];
            if (item.price || item.ignoresCard != ignoresCard)
                continue;
            if (item.rate != rate) { // what comes back passes the discounted pieces, too
                discount(tariff, article, rate, std::min(begin, from), std::max(begin, from));
                rate = item.rate;
                begin = from;
            }
            if (item.isOpen && tariff.wanted > 0)
                item.pieces = tariff.wanted;
            const double until = rounded(from + item.pieces);
            add(i, tariff, from, until);
            from = until;
        }
    }

    void takeArticle(const QString &name, QList<qsizetype> places)
    {
        std::ranges::stable_sort(places, {}, [this](qsizetype i) { return m_items[i].rate; });
        const Article &article = articleOf(name);
        takeWithoutCard(article, places);
        Taken taken{ .article = article,
            .buyer = m_terms.buyer,
            .givesPartsOfGifts = m_terms.givesPartsOfGifts,
            .usualPrice = usualPrice(article, m_terms.buyer) };
        qsizetype last = -1;
        for (const qsizetype i : places) {
            const Item &item = m_items[i];
            if (item.price) {
                Tariff made;
                made.take(*item.price, *item.price > 0 ? ListPrice : Gift, *item.price > 0 ? QString() : u"赠品0元"_s);
                made.steps.last().isMade = true;
                add(i, made, 0, item.pieces);
            }
            if (item.pieces == 0 || item.price == 0)
                continue;
            const bool isPriced = item.price || item.ignoresCard;
            taken.pieces = rounded(taken.pieces + item.pieces);
            taken.priced += isPriced ? item.pieces : 0;
            taken.leftOver += item.bundle.isEmpty() ? 0 : item.pieces;
            taken.last = isPriced ? taken.last : item.pieces;
            taken.isOpen = item.isOpen && !isPriced;
            last = i;
        }
        taken.spent = m_spent;
        if (const double rate = m_items[places.first()].rate; rate < 100)
            taken.most = rounded(article.listPrice * rate / 100, 5);
        Tariff tariff = tariffOf(taken, places);
        const double free = article.most ? std::max(rounded(*article.most - m_lying[name]), 0.0) : everything;
        if (const double wanted = std::min(tariff.wanted, std::max(free + taken.last, 0.0)); wanted < tariff.wanted
            || (wanted > 0 && taken.loose() < 0)) { // these bring something else than the first did
            taken.pieces = rounded(taken.pieces + wanted - taken.last);
            taken.isOpen = false;
            tariff = tariffOf(taken, places);
            tariff.wanted = wanted;
        }
        if (tariff.gifts > free) {
            tariff.warnings += u"库存或管制数量只够再送 %1，应送 %2"_s.arg(formatted(free), formatted(tariff.gifts));
            tariff.gifts = free;
        }
        place(places, tariff, false);
        const Tariff::Step &step = tariff.steps.first();
        for (const qsizetype i : places)
            if (m_items[i].price > 0 && !m_lines[i].isEmpty() && promotionKind(step.kind).mayBeChanged) {
                m_lines[i].last().kind = step.kind;
                m_lines[i].last().text = step.text;
            }
        if (tariff.gifts > 0)
            m_bill.gifts += { last, tariff.gifts, 0, article.listPrice, Gift, u"赠品0元"_s };
        m_bill.tariffs[name] = tariff;
    }

    Tariff tariffOf(const Taken &taken, const QList<qsizetype> &places) const
    {
        Tariff tariff = ::tariffOf(taken, m_terms.lowestMemberPriceWins);
        const double back = taken.loose();
        if (back >= 0)
            return tariff;
        takeLeastOfMembers(tariff, taken, m_terms.lowestMemberPriceWins);
        takeBundlePrice(tariff, m_items[places.first()].article, taken);
        takeMadePrices(tariff, places, back);
        if (rounded(tariff.worth(back) - back * taken.usualPrice) > 0)
            tariff.hint = u"没有小票的退货按会员、促销等的最低价计算；在“零售POS退货”里按日期和商品也能找到原单"_s;
        return tariff;
    }

    // Beside the same at a price that the cashier has made, or in a bundle, it brings no more than that.
    void takeMadePrices(Tariff &tariff, const QList<qsizetype> &places, double back) const
    {
        QMap<double, double> made; // pieces by price
        for (const qsizetype i : places)
            for (const Priced &line : m_lines[i])
                made[line.price] += std::max(line.pieces, 0.0);
        double until = 0;
        for (auto each = made.cbegin(); each != made.cend() && until > back; ++each) {
            const double from = std::max(rounded(until - *each), back);
            tariff.change(from, until, [&](Tariff::Step &step) {
                if (each.key() < step.price) {
                    step.price = each.key();
                    step.isLimited = false; // it wasn't one of those that members get only so often
                }
            });
            until = from;
        }
    }

    static double listedAt(const Tariff::Step &step, const Article &article)
    {
        return step.listPrice > 0 ? step.listPrice : article.listPrice;
    }

    // A discount on the whole bill lowers what costs more.
    static void discount(
        Tariff &tariff, const Article &article, double rate, double from = -everything, double until = everything)
    {
        if (rate < 100)
            tariff.change(from, until, [&](Tariff::Step &step) {
                const double price = rounded(listedAt(step, article) * rate / 100, 5);
                if (step.isMade || price >= step.price)
                    return;
                step.price = price;
                step.isMade = true;
                step.isLimited = false; // at this price they get any number
            });
    }

    // The pieces of an item lie behind those of the same article before; what comes back goes the same way back. Those
    // that one rule has priced make a line, at what a piece costs on average. Cents are rounded by the place of a
    // piece, so that they don't depend on how many lines there are.
    void add(qsizetype item, Tariff tariff, double from, double until)
    {
        const Article &article = articleOf(m_items[item].article);
        discount(tariff, article, m_items[item].rate);
        const auto steps = std::as_const(tariff.steps);
        double begin = -everything;
        for (auto rule = steps.begin(), next = rule; rule != steps.end(); rule = next) {
            next
                = std::find_if(rule, steps.end(), [rule](const Tariff::Step &each) { return each.kind != rule->kind; });
            const double end = std::prev(next)->until, first = std::clamp(from, begin, end),
                         last = std::clamp(until, begin, end), pieces = rounded(last - first); // 0.3 less 0.1 is 0.2
            begin = end;
            if (pieces == 0)
                continue;
            const double worth = rounded(rounded(tariff.worth(last)) - rounded(tariff.worth(first)));
            double price = rounded((tariff.worth(last) - tariff.worth(first)) / pieces, 5);
            if (rounded(price * pieces) != worth)
                price = rounded(worth / pieces, 5);
            m_lines[item] += { item, pieces, price, listedAt(*rule, article), rule->kind, rule->text,
                (m_items[item].price || m_items[item].rate < 100)
                    && std::any_of(rule, next, std::mem_fn(&Tariff::Step::isMade)),
                rounded(tariff.limited(last) - tariff.limited(first)) };
            if (!article.isSpecial && !promotionKind(rule->kind).isReward)
                m_spent = rounded(m_spent + worth);
        }
    }

    // All pieces of an article count for a large bill, or none.
    void takeRebates()
    {
        QMap<QString, double> pieces, worth;
        for (const Priced &line : std::as_const(m_bill.lines)) {
            const bool isPresent = line.price == 0 && (line.kind == Gift || promotionKind(line.kind).mayBeFree);
            pieces[m_items[line.item].article] += isPresent ? 0 : line.pieces;
            worth[m_items[line.item].article] += line.worth();
        }
        double bought = 0, back = 0;
        for (Priced &line : m_bill.lines) {
            const QString &article = m_items[line.item].article;
            const std::optional<double> from = articleOf(article).rebatedFrom;
            line.isRebated = from && rounded(std::abs(worth[article])) >= rounded(*from * std::abs(pieces[article]));
            if (line.isRebated)
                (worth[article] < 0 ? back : bought) += line.worth();
        }
        m_bill.rebates = rebates(m_terms.largeBills, rounded(bought), rounded(-back));
    }

    QList<Item> m_items; // without what belongs to bundles
    const Terms &m_terms;
    QList<QList<Priced>> m_lines; // of each item
    QMap<QString, double> m_lying; // pieces by article
    double m_spent = 0;
    BillPrice m_bill;
};

} // namespace

double Priced::worth() const { return rounded(price * pieces); }

double BillPrice::worth() const
{
    double worth = 0;
    for (const Priced &line : lines)
        worth += line.worth();
    return rounded(worth);
}

BillPrice priceOf(QList<Item> items, const Terms &terms) { return Pricing(items, terms).bill(); }

// A branch may sell for less than members pay elsewhere.
double usualPrice(const Article &article, const Buyer &buyer)
{
    const bool isForMembers = buyer.isMember() && article.memberPrice > 0;
    return isForMembers ? std::min(article.memberPrice, article.listPrice) : article.listPrice;
}

bool isFixed(int kind)
{
    const PromotionKind &promotion = promotionKind(kind);
    return promotion.kind == kind && kind != ListPrice ? !promotion.mayBeChanged : kind >= MemberLimit;
}
