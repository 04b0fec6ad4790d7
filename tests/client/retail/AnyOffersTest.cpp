/*
 * Draws shops and bills at random, prices them with priceOf and checks rules that must hold
 * whatever the offers are. The seed is the only source of chance, so the seed in a failure message
 * brings back the same case. Shop, articles and items are drawn from one Dice in a fixed order;
 * another draw in between changes what every later one gives. Most checks compare bills by the
 * text that outcome makes of them.
 */
#include "client/promotions/kinds/PromotionKind.h"
#include "client/retail/bill/BillPrice.h"
#include "platform/data/Rounding.h"
#include "tests/client/world/Dice.h"

#include <QTest>

using namespace Qt::StringLiterals;

namespace {

// A part of the price, in thousandths: a draw of 10 makes 50 percent, so 20 becomes 10. The
// highest draw, 60, leaves the whole price, so no offer is dearer than what it starts from.
double some(Dice &dice, double price) { return rounded(price * (40 + dice.upTo(60)) / 100, 3); }

// Fills the fields whatever the kind, so that values a kind has no use for are there too and must
// do no harm.
Promotion anyOffer(Dice &dice, double listPrice)
{
    Promotion offer{ .kind = dice.oneOf(promotionKinds()).kind,
        .price = dice.oneIn(3) ? 0 : some(dice, listPrice),
        .quantity = double(dice.upTo(4)),
        .amount = double(dice.upTo(40)),
        .gift = double(dice.upTo(2)),
        .rate = 40.0 + dice.upTo(60),
        .name = dice.oneIn(4) ? u"A*1"_s : u"A*2"_s };
    // Up to 24 then, which is also the most that four items of at most 6 pieces can bring.
    if (offer.kind == QuantityLimited)
        offer.quantity += 20; // else all is refused
    return offer;
}

Article anyArticle(Dice &dice)
{
    Article article{
        .listPrice = dice.upTo(40000) / 1000.0, .joinsCardRate = dice.oneIn(2), .isSpecial = dice.oneIn(9)
    };
    article.memberPrice = dice.oneIn(2) ? 0 : some(dice, article.listPrice);
    article.dayPrice = dice.oneIn(4) ? some(dice, article.listPrice) : 0;
    // Makes one offer fewer than drawn: a draw of 4 gives three, a draw of 1 none.
    for (int offers = dice.upTo(4); offers > 1; --offers)
        article.promotions += anyOffer(dice, article.listPrice);
    // Puts the offers in the order of their kinds; those of one kind stay as they were drawn.
    std::ranges::stable_sort(article.promotions, {}, &Promotion::kind);
    // Limits start from the price a member pays, if there is one, so a limited price is never
    // above it.
    const double usual = article.memberPrice > 0 ? article.memberPrice : article.listPrice;
    // Both limits are drawn alike but independently. What was bought before may already exceed the
    // quantity, such as 2 bought of 1.
    for (std::optional<Limit> *const limit : { &article.dayLimit, &article.daysLimit })
        if (dice.oneIn(5))
            *limit
                = Limit{ .quantity = double(dice.upTo(4)), .price = some(dice, usual), .bought = dice.upTo(3) - 1.0 };
    if (dice.oneIn(2))
        article.rebatedFrom = some(dice, article.listPrice);
    if (dice.oneIn(4))
        article.most = dice.upTo(12);
    return article;
}

Terms anyShop(Dice &dice)
{
    Terms terms{ .buyer = { .cardId = dice.oneIn(2) ? u"C"_s : QString(), .rate = dice.oneIn(2) ? 100.0 : 85.0 },
        .lowestMemberPriceWins = dice.oneIn(2),
        .givesPartsOfGifts = dice.oneIn(2),
        .largeBills = { { .reached = 50, .off = 5 }, { .reached = 100, .rate = 85 } } };
    for (const QString &name : { u"A"_s, u"B"_s, u"C"_s, u"D"_s })
        terms.articles[name] = anyArticle(dice);
    // Both articles get the same map of parts, so they agree on what bundle K consists of. The
    // list prices must have been drawn by now.
    QMap<QString, BundlePart> parts;
    for (const QString &name : { u"A"_s, u"B"_s })
        parts[name] = { double(dice.upTo(2)), some(dice, terms.articles[name].listPrice) };
    for (const QString &name : parts.keys())
        terms.articles[name].bundles[u"K"_s] = parts;
    return terms;
}

Item anyItem(Dice &dice)
{
    Item item{ .article = dice.oneOf(QStringList{ u"A"_s, u"B"_s, u"C"_s, u"D"_s }), .pieces = dice.upTo(60) / 10.0 };
    // Only A and B are parts of bundle K.
    item.bundle = item.article < u"C" && dice.oneIn(2) ? u"K"_s : QString();
    item.rate = dice.oneIn(5) ? 70 : 100;
    // A line has either a reduced rate or a price of its own, not both. The price may be 0.
    if (item.rate == 100 && dice.oneIn(6))
        item.price = dice.upTo(20) - 1;
    // Builds a new item, so that bundle, rate and price are dropped and only article and pieces
    // remain.
    if (dice.oneIn(6))
        return { item.article, -item.pieces }; // without its receipt
    return item;
}

QList<Item> inOtherScans(const QList<Item> &items, Dice &dice)
{
    QList<Item> all;
    // Cuts an item into parts of at most 3 pieces and puts each at a random place. 5 pieces may
    // become 3 and 2; copysign keeps the parts of a return negative. Rounding the rest stops a
    // tiny remainder from becoming a scan of its own.
    for (Item item : items)
        for (double rest = item.pieces; rest != 0; rest = rounded(rest - item.pieces)) {
            item.pieces = std::copysign(std::min(std::abs(rest), dice.upTo(30) / 10.0), rest);
            all.insert(dice.upTo(int(all.size()) + 1) - 1, item);
        }
    return all;
}

// What it costs, what it brings, and what is refused.
QString outcome(const BillPrice &bill)
{
    double gifts = 0;
    for (const Priced &gift : bill.gifts)
        gifts += gift.pieces;
    QString said = u"%1 yuan, %2 gifts"_s.arg(bill.worth()).arg(rounded(gifts));
    for (const Rebate &rebate : bill.rebates)
        said += u", %1 off"_s.arg(rebate.money);
    // One refused tariff makes the whole bill count as refused, whatever it would cost.
    for (const Tariff &tariff : bill.tariffs)
        if (!tariff.refusal.isEmpty())
            return u"refused"_s;
    return said;
}

} // namespace

// Whatever a shop offers together, also what makes little sense.
class AnyOffersTest : public QObject
{
    Q_OBJECT

private slots:
    void sameHoweverScanned()
    {
        for (quint32 seed = 0; seed < 10000; ++seed) {
            Dice dice(seed);
            const Terms terms = anyShop(dice);
            QList<Item> items;
            for (int count = dice.upTo(4); count > 0; --count)
                items += anyItem(dice);
            const QString once = outcome(priceOf(items, terms)),
                          again = outcome(priceOf(inOtherScans(items, dice), terms));
            QVERIFY2(once == again, qPrintable(u"seed %1: %2, and in other scans %3"_s.arg(seed).arg(once, again)));
        }
    }

    // How many pieces the last scan brings may hang on the others. Once they lie there they cost the same.
    void sameAfterTheScan()
    {
        for (quint32 seed = 0; seed < 10000; ++seed) {
            Dice dice(seed);
            const Terms terms = anyShop(dice);
            QList<Item> items;
            for (int count = dice.upTo(4); count > 0; --count)
                items += anyItem(dice);
            items += { .article = dice.oneOf(terms.articles.keys()), .isOpen = true };
            const BillPrice bill = priceOf(items, terms);
            QList<Item> lying;
            // One item may have become several lines, each with its own pieces. The copy keeps the
            // item's other fields and is no longer open.
            for (const Priced &line : bill.lines) {
                lying += items[line.item];
                lying.last().pieces = line.pieces;
                lying.last().isOpen = false;
            }
            const QString once = outcome(bill), again = outcome(priceOf(lying, terms));
            QVERIFY2(once == again || once == u"refused",
                qPrintable(u"seed %1: %2, and then %3"_s.arg(seed).arg(once, again)));
        }
    }

    // As much comes back as goes, whatever the cashier has made of its price.
    void nothingForNothing()
    {
        for (quint32 seed = 0; seed < 10000; ++seed) {
            Dice dice(seed);
            const Terms terms = anyShop(dice);
            QList<Item> items;
            for (int count = dice.upTo(4); count > 0; --count) {
                items += anyItem(dice);
                // A draw may itself be a return; then this line is the purchase. Either way the
                // pieces of the pair add up to nothing.
                items += { items.last().article, -items.last().pieces };
            }
            const BillPrice bill = priceOf(items, terms);
            QVERIFY2(outcome(bill) == u"refused" || bill.worth() > -0.05,
                qPrintable(u"seed %1: he gets %2"_s.arg(seed).arg(-bill.worth())));
        }
    }

    // Some of what was bought comes back without its receipt: he has paid for what he keeps.
    void nothingGained()
    {
        for (quint32 seed = 0; seed < 10000; ++seed) {
            Dice dice(seed);
            Terms terms = anyShop(dice);
            const QString name = dice.oneOf(terms.articles.keys());
            const double bought = dice.upTo(8), back = dice.upTo(int(bought));
            // Takes the terms by reference: what is worked out after the changes below sees the
            // used limits and the missing card.
            const auto worth = [&](double pieces) { return priceOf({ { name, pieces } }, terms).worth(); };
            const BillPrice sale = priceOf({ { name, bought } }, terms);
            const double alone = worth(bought - back);
            // What the sale took of a limited price counts as bought when the goods come back.
            for (const Priced &line : sale.lines)
                for (std::optional<Limit> *const limit :
                    { &terms.articles[name].dayLimit, &terms.articles[name].daysLimit })
                    if (*limit)
                        (*limit)->bought += line.limited;
            if (terms.buyer.rate == 100) // he shows no card now
                terms.buyer = {};
            const double paidBack = -worth(-back);
            // Bought 3 for 30 and 1 back for 10 leaves 20 paid, enough if 2 alone cost 20. The
            // 0.05 leaves room for rounding.
            QVERIFY2(paidBack == 0 || sale.worth() - paidBack > alone - 0.05,
                qPrintable(u"seed %1: %2 bought for %3, %4 back for %5, the rest costs %6"_s.arg(seed)
                               .arg(bought)
                               .arg(sale.worth())
                               .arg(back)
                               .arg(paidBack)
                               .arg(alone)));
        }
    }
};

// Nothing here opens a window or a database, so the test runs without a display.
QTEST_GUILESS_MAIN(AnyOffersTest)
#include "AnyOffersTest.moc"
