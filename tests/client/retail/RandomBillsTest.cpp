/*
 * Checks priceOf and SaleToRefund against a second, plainer reckoning, on baskets made up by dice.
 * The number of the bill seeds the dice; customer and basket come from them, the basket becomes
 * shuffled scans, and signs hands the same offers to the program as Terms. worth reckons from the
 * counts and the agreed prices, without looking at scans or lines. Then some pieces come back, the
 * basket shrinks with them, and the sale must cost what the rest is worth less its own rebate. A
 * price or limit that changes in signs has to change in alone, worth or rebate too.
 */
#include "client/retail/bill/BillPrice.h"
#include "client/retail/refunds/SaleToRefund.h"
#include "platform/data/Rounding.h"
#include "tests/client/world/Dice.h"

#include <QTest>
#include <numeric>

using namespace Qt::StringLiterals;

// What a person reckons who reads the signs in the shop and counts what lies in a basket.
namespace {

// The value is the key in Basket::pieces, the article's name in the Terms and the factor in
// listPrice. Plain stays first and Signs last, since the loops run from one to the other.
enum Sign {
    Plain,
    Cheaper, // at 5 yuan
    TwoBringOne,
    ThreeSaveTwoYuan,
    EverySecondHalf,
    TenPercentFromThree,
    TwoCheapForMembers, // at 3 yuan, and three save two yuan
    OneYuanForEachSixty,
    InBundle, // with one of the first two pieces of the last
    TwoInBundle,
    Signs
};

// Only bought pieces are counted, not those given free. There are at least as many plain pieces as
// agreed prices, because worth takes the one from the other; fill and bringBack keep it so.
struct Basket
{
    QMap<int, int> pieces; // by sign: there is an article with each
    int bundles = 0; // that were asked for
    QList<double> agreed = {}; // prices of plain pieces
};

struct Customer
{
    bool isMember;
    // usual looks at it for members only; at 100 they pay the member price instead.
    double card; // percent of the list price
    double friendship = 100; // the same, for all that he buys
};

double listPrice(int sign) { return 6.35 + 3.1 * sign; }
double memberPrice(int sign) { return listPrice(sign) - 0.4; }

// A friend's discount is a ceiling and isn't taken off an offer once more: at 80 a Cheaper piece
// may cost up to 7.56 and stays at 5, while a plain one falls from 6.35 to 5.08.
double atMost(double price, int sign, const Customer &who)
{
    return std::min(price, listPrice(sign) * who.friendship / 100);
}

double usual(int sign, const Customer &who)
{
    const double list = listPrice(sign);
    return atMost(!who.isMember ? list : who.card < 100 ? list * who.card / 100 : memberPrice(sign), sign, who);
}

double alone(int sign, int pieces, const Customer &who)
{
    const auto cost = [&](int some, double each) { return some * atMost(each, sign, who); };
    // The two yuan are spread over three pieces so that the ceiling can be applied to each: 15.65
    // becomes 44.95 / 3. withoutCard keeps the member price but leaves out the card's percentage.
    const double each = usual(sign, who), list = listPrice(sign), threeTogether = (3 * list - 2) / 3,
                 withoutCard = who.isMember ? memberPrice(sign) : list;
    switch (sign) {
    case Cheaper:
        return cost(pieces, 5);
    // From two on members pay the list price as well, since the offer takes the place of their own
    // price.
    case TwoBringOne:
        return cost(pieces, pieces < 2 ? each : list);
    // Of seven pieces six cost the price in threes and the seventh the usual one.
    case ThreeSaveTwoYuan:
        return cost(pieces / 3 * 3, threeTogether) + cost(pieces % 3, each);
    case EverySecondHalf:
        return cost((pieces + 1) / 2, list) + cost(pieces / 2, rounded(list / 2));
    case TenPercentFromThree:
        return cost(pieces, pieces < 3 ? withoutCard : rounded(list * 0.9, 3));
    case TwoCheapForMembers: {
        // Pieces in threes use up the two cheap ones: a member gets both of two for 3 yuan, but of
        // four the limit is 2 - 3, clamped to 0, and the fourth costs the member price.
        const int rest = pieces % 3, cheap = who.isMember ? std::clamp(2 - pieces / 3 * 3, 0, rest) : 0;
        return cost(pieces / 3 * 3, threeTogether) + cost(cheap, 3) + cost(rest - cheap, withoutCard);
    }
    default:
        return cost(pieces, each);
    }
}

// Takes the basket by value, as it strikes out what is already reckoned.
double worth(Basket basket, const Customer &who)
{
    // A bundle counts only while it is whole: two asked for, with two and three pieces left, make
    // one for 30 yuan, and the other pieces cost their own price.
    const int bundles = std::min({ basket.bundles, basket.pieces[InBundle], basket.pieces[TwoInBundle] / 2 });
    basket.pieces[InBundle] -= bundles;
    basket.pieces[TwoInBundle] -= 2 * bundles;
    double sum = bundles * 30;
    for (const double price : basket.agreed)
        sum += price;
    basket.pieces[Plain] -= int(basket.agreed.size());
    // Each article is rounded by itself. The one that costs one yuan has to wait, because its
    // price depends on the sum of the others.
    for (int sign = Plain; sign < Signs; ++sign)
        if (sign != OneYuanForEachSixty)
            sum += rounded(alone(sign, basket.pieces[sign], who));
    int rewards = 0;
    const int wanted = basket.pieces[OneYuanForEachSixty];
    const double each = usual(OneYuanForEachSixty, who);
    // Pieces still at the usual price count towards the sixty, the one that becomes a reward
    // doesn't. With a sum of 70 and two wanted at 28.05, 98.05 earns the first, but 70 is short of
    // 120 for the second.
    while (rewards < wanted && rounded(sum + (wanted - rewards - 1) * each) >= 60 * (rewards + 1))
        ++rewards;
    return rounded(sum + rewards + rounded((wanted - rewards) * each));
}

double rebate(double worth, bool takesBoth)
{
    // The order of the conditions follows the priority in signs: at 160 who takes both gets 12,
    // and who declines the second gets 20.
    return takesBoth && worth >= 100 ? 12 : worth >= 150 ? 20 : worth >= 80 ? 5 : 0;
}

int gifts(int bought) { return bought / 2; }

// The same offers as the program reads them. Prices here and in alone and worth must agree: one
// piece at 10 and two at 10 make the 30 yuan of a bundle.
Terms signs(const Customer &who)
{
    Terms terms{ .buyer = { .cardId = who.isMember ? u"C"_s : QString(), .rate = who.card },
        .givesPartsOfGifts = false,
        .largeBills = { { .reached = 80, .off = 5 }, { .reached = 150, .off = 20 },
            { .priority = 1, .reached = 100, .off = 12 } } };
    const QMap<int, Promotion> offers{ { Cheaper, { .kind = TimeLimited, .price = 5 } },
        { TwoBringOne, { .kind = BuyAndGet, .quantity = 2, .gift = 1 } },
        { ThreeSaveTwoYuan, { .kind = BuyAndSave, .quantity = 3, .amount = 2 } },
        { EverySecondHalf, { .kind = PriceKind::EverySecondHalf } },
        { TenPercentFromThree, { .kind = ManyBoxes, .quantity = 3, .rate = 90 } },
        { TwoCheapForMembers, { .kind = BuyAndSave, .quantity = 3, .amount = 2 } },
        { OneYuanForEachSixty, { .kind = SpendAndGet, .price = 1, .amount = 60 } } };
    const QMap<QString, BundlePart> bundle{ { QString::number(InBundle), { 1, 10 } },
        { QString::number(TwoInBundle), { 2, 10 } } };
    for (int sign = Plain; sign < Signs; ++sign) {
        Article article{
            .listPrice = listPrice(sign), .memberPrice = memberPrice(sign), .joinsCardRate = true, .rebatedFrom = 0
        };
        // Signs without an offer yield an empty one with kind 0. An offer that names no price
        // starts from the list price.
        if (Promotion offer = offers.value(sign); offer.kind != 0) {
            offer.price = offer.price == 0 ? listPrice(sign) : offer.price;
            article.promotions += offer;
        }
        if (sign == TwoCheapForMembers)
            article.dayLimit = Limit{ .quantity = 2, .price = 3 };
        if (bundle.contains(QString::number(sign)))
            article.bundles[u"K"_s] = bundle;
        terms.articles[QString::number(sign)] = article;
    }
    return terms;
}

Basket fill(Dice &dice)
{
    Basket basket{ .pieces = {}, .bundles = dice.upTo(3) - 1 };
    // The bundled pieces go in first, so that scanned can take them off again without falling
    // below zero. An article may be drawn more than once, and its pieces add up.
    basket.pieces = { { InBundle, basket.bundles }, { TwoInBundle, 2 * basket.bundles } };
    for (int articles = dice.upTo(5); articles > 0; --articles)
        basket.pieces[dice.upTo(Signs) - 1] += dice.upTo(6);
    // Between none and all of the plain pieces get an agreed price.
    for (int i = dice.upTo(basket.pieces[Plain] + 1) - 1; i > 0; --i)
        basket.agreed += 4 + dice.upTo(3);
    return basket;
}

// One after the other, as they are scanned.
QList<Item> scanned(const Basket &basket, const Customer &who, Dice &dice)
{
    QList<Item> items;
    for (auto article = basket.pieces.cbegin(); article != basket.pieces.cend(); ++article) {
        const QString name = QString::number(article.key());
        const int bundled = basket.bundles * (article.key() == InBundle ? 1 : article.key() == TwoInBundle ? 2 : 0);
        int rest = *article - bundled;
        if (bundled > 0)
            items += { .article = name, .pieces = double(bundled), .bundle = u"K"_s };
        if (article.key() == Plain)
            for (const double price : basket.agreed) {
                items += { .article = name, .pieces = 1, .price = price };
                --rest;
            }
        // Splits the loose pieces into random scans: five may come as 2, 1 and 2.
        while (rest > 0) {
            const int pieces = dice.upTo(rest);
            items += { .article = name, .pieces = double(pieces) };
            rest -= pieces;
        }
    }
    for (Item &item : items)
        item.rate = who.friendship;
    // Shuffles from the end, each place with one at or before it, so that bundle, agreed and loose
    // lines mix.
    for (qsizetype i = items.size() - 1; i > 0; --i)
        items.swapItemsAt(i, dice.upTo(int(i) + 1) - 1);
    return items;
}

// Of these lines some pieces come back, and the basket loses as many.
SaleToRefund::Pieces bringBack(const QList<SaleToRefund::Line> &sold, Basket &basket, Dice &dice)
{
    SaleToRefund::Pieces back;
    QMap<int, int> gone;
    for (const SaleToRefund::Line &line : sold) {
        const int pieces = dice.oneIn(2) ? 0 : dice.upTo(int(line.item.pieces) + 1) - 1;
        back[line.number] = pieces;
        gone[line.item.article.toInt()] += pieces;
    }
    for (auto article = gone.cbegin(); article != gone.cend(); ++article) {
        int &pieces = basket.pieces[article.key()];
        if (article.key() != TwoBringOne) {
            pieces -= *article;
            continue;
        }
        // What he keeps, gifts included. The loop looks for the fewest bought pieces that bring as
        // many: of four and two gifts three come back, and the three left are two bought and one
        // given.
        const int left = pieces + gifts(pieces) - *article;
        while (pieces > 0 && pieces - 1 + gifts(pieces - 1) >= left)
            --pieces;
    }
    // Equal shares of the sum: 5 and 7 become 6 and 6. The divisor of at least 1 covers a basket
    // without agreed prices. Returned pieces use up agreed ones first.
    const double agreed = std::accumulate(basket.agreed.begin(), basket.agreed.end(), 0.0);
    basket.agreed.fill(agreed / std::max<double>(basket.agreed.size(), 1)); // nobody knows which one it was
    basket.agreed.remove(0, std::min<qsizetype>(gone.value(Plain), basket.agreed.size()));
    return back;
}

} // namespace

// The same goods cost the same, in whatever order and however many scans. Who keeps goods has paid what they would have
// cost him alone that day, whichever pieces he has brought back.
class RandomBillsTest : public QObject
{
    Q_OBJECT

    static QString shown(const QList<Item> &items)
    {
        QStringList goods;
        for (const Item &item : items)
            goods += u"%1 of %2%3%4"_s.arg(item.pieces)
                         .arg(item.article, item.bundle, item.price ? u" at %1"_s.arg(*item.price) : QString());
        return goods.join(u", "_s);
    }

private slots:
    void bills()
    {
        const int count = qEnvironmentVariableIntValue("BILLS");
        for (int bill = 0; bill < (count > 0 ? count : 2000); ++bill) {
            // The seed makes a failing bill come out the same on the next run. BILLS sets how many
            // there are; unset or zero means 2000.
            Dice dice{ quint32(bill) };
            const Customer who{ dice.oneIn(2), dice.oneIn(3) ? 85.0 : 100.0,
                dice.oneIn(3) ? 50.0 + dice.upTo(40) : 100.0 };
            Basket basket = fill(dice);
            const QList<Item> items = scanned(basket, who, dice);
            const Terms terms = signs(who);
            const BillPrice price = priceOf(items, terms);
            const auto told = [&](const QString &what) {
                return u"bill %1, %2%3: %4: "_s.arg(bill)
                           .arg(who.isMember ? u"member "_s : QString())
                           .arg(u"%1 %2"_s.arg(who.card).arg(who.friendship))
                           .arg(shown(items))
                    + what;
            };
            QVERIFY2(price.worth() == worth(basket, who),
                qPrintable(told(u"costs %1, not %2"_s.arg(worth(basket, who)).arg(price.worth()))));

            // Pricing its own result must change nothing. One scan may have become several lines,
            // so each line copies its item and takes only its pieces.
            QList<Item> lying; // the lines that it has become
            for (const Priced &line : price.lines) {
                lying += items[line.item];
                lying.last().pieces = line.pieces;
            }
            QVERIFY2(priceOf(lying, terms).worth() == price.worth(),
                qPrintable(told(u"costs %1, and %2 when it is priced again"_s.arg(price.worth())
                                    .arg(priceOf(lying, terms).worth()))));

            // worth knows one rate for the whole basket, so here only the two orders are compared
            // with each other.
            QList<Item> some = items; // more came after a discount on the whole bill
            for (Item &item : some)
                item.rate = dice.oneIn(2) ? 100 : 80;
            const double mixed = priceOf(some, terms).worth();
            std::ranges::reverse(some);
            QVERIFY2(priceOf(some, terms).worth() == mixed,
                qPrintable(told(u"partly at 80 % it costs %1, and %2 the other way round"_s.arg(mixed).arg(
                    priceOf(some, terms).worth()))));

            // The number of a line is its place in the list; gifts follow with a price of 0 and
            // can come back like the rest.
            QList<SaleToRefund::Line> sold;
            for (const Item &item : items)
                sold += { int(sold.size()), item };
            for (const Priced &gift : price.gifts)
                sold += { int(sold.size()), { items[gift.item].article, gift.pieces, 0 }, 0, true };
            const bool takesBoth = price.worth() < 100 || dice.oneIn(2); // or declines the second reward
            const double off = rebate(price.worth(), takesBoth);
            if (takesBoth)
                QCOMPARE(price.rebates.isEmpty() ? 0 : price.rebates.last().money, off);
            // The sale is built from all lines before bringBack shrinks the basket; only then does
            // worth tell what the kept goods cost. The rebate is reckoned anew on them, with the
            // same choice as at the sale.
            const SaleToRefund sale(sold, terms, off);
            const SaleToRefund::Pieces back = bringBack(sold, basket, dice);
            const double left = worth(basket, who);
            QStringList gone;
            for (auto line = back.cbegin(); line != back.cend(); ++line)
                gone += QString::number(*line);
            QVERIFY2(sale.without(back).price == rounded(left - rebate(left, takesBoth)),
                qPrintable(told(u"without %1 it costs %2, not %3"_s.arg(gone.join(u' '))
                                    .arg(left - rebate(left, takesBoth))
                                    .arg(sale.without(back).price))));
        }
    }
};

QTEST_GUILESS_MAIN(RandomBillsTest)
#include "RandomBillsTest.moc"
