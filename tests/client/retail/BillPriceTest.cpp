#include "client/retail/bill/BillPrice.h"
#include "platform/data/Format.h"
#include "platform/data/Rounding.h"

#include <QTest>

using namespace Qt::StringLiterals;

// What goods cost together. Each case is asked again with its goods in another order, and piece by piece.
class BillPriceTest : public QObject
{
    Q_OBJECT

    // Listed at 10, for members 9.
    static Article article(const QList<Promotion> &promotions = {})
    {
        return { .listPrice = 10, .memberPrice = 9, .joinsCardRate = true, .promotions = promotions };
    }
    static Article with(Article article, const std::function<void(Article &)> &change)
    {
        change(article);
        return article;
    }
    static QString shown(const BillPrice &bill)
    {
        QStringList lines;
        for (const Priced &line : bill.lines + bill.gifts)
            lines += u"%1 x %2 %3"_s.arg(formatted(line.pieces), formatted(line.price)).arg(line.kind);
        for (const Tariff &tariff : bill.tariffs)
            if (!tariff.refusal.isEmpty())
                return u"refused"_s;
        return lines.join(u", "_s);
    }
    static double sum(const BillPrice &bill)
    {
        double sum = 0;
        for (const Priced &line : bill.lines)
            sum += line.worth();
        return rounded(sum);
    }
    static QList<Item> pieceByPiece(const QList<Item> &items)
    {
        QList<Item> all;
        for (Item item : items) {
            const double pieces = std::exchange(item.pieces, item.pieces < 0 ? -1 : 1);
            all += QList<Item>(qsizetype(std::abs(pieces)), item);
        }
        return all;
    }

private slots:
    void price_data()
    {
        QTest::addColumn<Article>("a");
        QTest::addColumn<Buyer>("buyer");
        QTest::addColumn<QList<Item>>("items");
        QTest::addColumn<QString>("costs"); // pieces x price kind
        const Buyer nobody, member{ .cardId = u"C1"_s }, card85{ .cardId = u"C1"_s, .rate = 85 },
            card95{ .cardId = u"C1"_s, .rate = 95 };
        const auto a = [](double pieces) { return Item{ .article = u"A"_s, .pieces = pieces }; };
        const auto add = [](const char *name, const Article &article, const Buyer &buyer, const QList<Item> &items,
                             const char *costs) {
            QTest::newRow(name) << article << buyer << items << QString::fromLatin1(costs);
        };
        const auto offered = [&](const char *name, const Promotion &offer, const QList<Item> &items,
                                 const char *costs) { add(name, article({ offer }), nobody, items, costs); };
        const Item b6{ .article = u"B"_s, .pieces = 6 }, special{ .article = u"S"_s, .pieces = 9 };

        add("nothing on offer", article(), nobody, { a(1) }, "1 x 10 0");
        add("a member", article(), member, { a(2) }, "2 x 9 0");
        add("his day", with(article(), [](Article &a) { a.dayPrice = 8.8; }), member, { a(1) }, "1 x 8.8 6");
        add("nobody's day", with(article(), [](Article &a) { a.dayPrice = 8.8; }), nobody, { a(1) }, "1 x 10 0");
        add("his card", article(), card85, { a(1) }, "1 x 8.5 6");
        add("dearer than for members", article(), card95, { a(1) }, "1 x 9 6");
        add("made by the cashier", article({ { .kind = ManyBoxes, .quantity = 1, .rate = 90 } }), card85,
            { { .article = u"A"_s, .price = 7 } }, "1 x 7 0");
        add("a present", article(), nobody, { a(1), { .article = u"A"_s, .price = 0 } }, "1 x 10 0, 1 x 0 98");
        add("on prescription", with(article(), [](Article &a) { a.isHerb = true; }), Buyer{ .doctorRate = 80 },
            { a(2) }, "2 x 8 97");

        // --- limits of members: two are left, the others cost what they always do ---
        const Limit three{ .days = 30, .quantity = 3, .price = 6, .bought = 1 },
            used{ .days = 30, .quantity = 3, .price = 6, .bought = 3 };
        const auto today = [](const Limit &limit) { return with(article(), [&](Article &a) { a.dayLimit = limit; }); };
        const auto days = [](const Limit &limit) { return with(article(), [&](Article &a) { a.daysLimit = limit; }); };
        add("two of five today", today(three), member, { a(5) }, "2 x 6 96, 3 x 9 0");
        add("two of five in a month", days(three), member, { a(5) }, "2 x 6 96, 3 x 9 0");
        add("in several lines", days(three), member, { a(1), a(2), a(1) }, "1 x 6 96, 1 x 6 96, 1 x 9 0, 1 x 9 0");
        add("none left", days(used), member, { a(2) }, "2 x 9 0");
        add("a cheap one comes back", days(used), member, { a(-1) }, "-1 x 6 96");
        add("and another one goes", days(used), member, { a(-1), a(2) }, "-1 x 6 96, 1 x 6 96, 1 x 9 0");
        add("for members only", days(three), nobody, { a(2) }, "2 x 10 0");
        add("an offer for all is more",
            with(today(three),
                [](Article &a) { a.promotions = { { .kind = QuantityLimited, .price = 5, .quantity = 5 } }; }),
            member, { a(5) }, "5 x 5 2");

        // --- promotions ---
        const Promotion runs{
            .kind = TimeLimited, .price = 5, .from = u"2026-12-3108:00:00"_s, .until = u"2026-12-3120:00:00"_s
        },
            over{ .kind = TimeLimited, .price = 4, .from = u"2026-12-3008:00:00"_s, .until = u"2026-12-3020:00:00"_s };
        offered("for a time", runs, { a(1) }, "1 x 5 1");
        offered("its time is over", over, { a(1) }, "1 x 10 0");
        add("over, and another one runs", article({ over, runs }), card85, { a(1) }, "1 x 5 1");
        offered("typed over it", runs, { { .article = u"A"_s, .price = 7 } }, "1 x 7 1");
        add("a special price", with(article({ runs }), [](Article &a) { a.isSpecial = true; }), member, { a(1) },
            "1 x 10 99");
        offered("so many in a bill", { .kind = QuantityLimited, .price = 4, .quantity = 3 }, { a(2), a(1) },
            "2 x 4 2, 1 x 4 2");
        offered("more than that", { .kind = QuantityLimited, .price = 4, .quantity = 3 }, { a(2), a(2) }, "refused");
        offered("its price was cleared", { .kind = QuantityLimited, .quantity = 3 }, { a(1) }, "1 x 10 2");
        const Promotion gift{ .kind = BuyAndGet, .price = 9.5, .quantity = 2, .gift = 1 };
        offered("two bring a gift", gift, { a(3) }, "3 x 9.5 3, 1.5 x 0 98");
        offered("one doesn't", gift, { a(1) }, "1 x 10 0");
        const Promotion half{ .kind = EverySecondHalf, .price = 9.99 };
        offered("the second at half price", half, { a(2) }, "2 x 7.495 8");
        offered("scanned twice", half, { a(1), a(1) }, "1 x 9.99 8, 1 x 5 8");
        offered("both come back", half, { a(2), a(-2) }, "2 x 10 0, -2 x 10 0");
        const Promotion saves{ .kind = BuyAndSave, .price = 10, .quantity = 2, .amount = 3 };
        offered("two save 3", saves, { a(1), a(1) }, "1 x 8.5 7, 1 x 8.5 7");
        offered("a third saves nothing", saves, { a(3) }, "3 x 9 7");
        offered("one came back", saves, { a(2), a(-1) }, "2 x 10 7, -1 x 10 7");
        offered("saves more than it costs", { .kind = BuyAndSave, .price = 10, .quantity = 2, .amount = 50 }, { a(2) },
            "2 x 0 7");
        const Article boxes = article(
            { { .kind = ManyBoxes, .quantity = 3, .rate = 90 }, { .kind = ManyBoxes, .quantity = 5, .rate = 80 } });
        add("two boxes", boxes, member, { a(2) }, "2 x 9 0");
        add("four boxes", boxes, member, { a(2), a(2) }, "2 x 9 95, 2 x 9 95");
        add("six boxes", boxes, member, { a(6) }, "6 x 8 95");

        // --- what hangs on other articles: B costs 20, and nothing counts for S ---
        const Promotion reward{ .kind = SpendAndGet, .price = 1, .amount = 100 };
        offered("120 spent, one is earned", reward, { a(2), b6 }, "1 x 1 5, 1 x 10 0, 6 x 20 0");
        offered("the till says how many", reward, { b6, b6, { .article = u"A"_s, .isOpen = true } },
            "6 x 20 0, 6 x 20 0, 2 x 1 5");
        offered("nothing is earned by a special price", reward, { a(1), special }, "1 x 10 0, 9 x 20 99");
        const Article bundled = with(article(), [](Article &a) {
            a.bundles[u"K"_s] = { { u"A"_s, { 1, 8 } }, { u"B"_s, { 2, 0 } } };
        });
        const auto of = [](const QString &article, double pieces) { return Item{ article, pieces, {}, u"K"_s }; };
        add("a bundle, and one more", bundled, nobody, { of(u"A"_s, 2), of(u"B"_s, 2) }, "1 x 8 4, 1 x 10 0, 2 x 0 4");
        add("half a bundle", bundled, nobody, { of(u"A"_s, 1), of(u"B"_s, 1) }, "1 x 10 0, 1 x 20 0");
    }
    void price()
    {
        QFETCH(Article, a);
        QFETCH(Buyer, buyer);
        QFETCH(QList<Item>, items);
        const Article b{ .listPrice = 20, .bundles = a.bundles }, special{ .listPrice = 20, .isSpecial = true };
        const Terms terms{ .buyer = buyer,
            .time = u"2026-12-3110:00:00"_s,
            .lowestMemberPriceWins = true,
            .articles = { { u"A"_s, a }, { u"B"_s, b }, { u"S"_s, special } } };
        const BillPrice bill = priceOf(items, terms);
        QTEST(shown(bill), "costs");
        if (items.last().isOpen)
            return;
        const double costs = sum(bill);
        QCOMPARE(sum(priceOf(pieceByPiece(items), terms)), costs);
        std::ranges::reverse(items);
        QCOMPARE(sum(priceOf(items, terms)), costs);
    }
};

QTEST_GUILESS_MAIN(BillPriceTest)
#include "BillPriceTest.moc"
