/*
 * Prices small bills with priceOf and compares the lines, gifts, refusals and rebates with
 * expected text and sums. Qt Test runs a slot once per row of the _data slot of the same name, so
 * the rows hold the cases and the slots hold the shared terms. The price rows go through shown,
 * which turns a bill into one string. The same goods are then priced again split up or reversed,
 * and there the total must agree, because the lines may differ. Refunds without a receipt are
 * covered throughout: they are expected to pay back what the goods may have cost at the least.
 */
#include "client/retail/bill/BillTerms.h"
#include "platform/data/Format.h"
#include "platform/data/Rounding.h"

#include <QJsonArray>
#include <QTest>

using namespace Qt::StringLiterals;

// What goods cost together. Each case is asked again with its goods in another order, and piece by piece.
class BillPriceTest : public QObject
{
    Q_OBJECT

    // Listed at 10, for members 9.
    static Article article(const QList<Promotion> &promotions = {})
    {
        // The card rate applies on top of these two prices, so a row that needs another case
        // changes a copy through with().
        return { .listPrice = 10, .memberPrice = 9, .joinsCardRate = true, .promotions = promotions };
    }
    // Takes the article by value, so the change reaches the copy alone and a shared article such
    // as bundled can serve several rows.
    static Article with(Article article, const std::function<void(Article &)> &change)
    {
        change(article);
        return article;
    }
    // Gifts follow the lines of the bill, whatever line earned them. trimmed() drops the space
    // that is left when a price has no text, as in "1 x 10".
    static QString shown(const BillPrice &bill)
    {
        QStringList lines;
        for (const Priced &line : bill.lines + bill.gifts)
            lines += u"%1 x %2 %3"_s.arg(formatted(line.pieces), formatted(line.price), line.text).trimmed();
        // One tariff with a refusal replaces the whole text, so a refused row says nothing about
        // the prices it would have had.
        for (const Tariff &tariff : bill.tariffs)
            if (!tariff.refusal.isEmpty())
                return u"refused"_s;
        return lines.join(u", "_s);
    }
    // Sets the rate on every item, those with a typed price too. For a single discounted item,
    // rows take first() of the result.
    static QList<Item> at(double rate, QList<Item> items) // a discount on the whole bill
    {
        for (Item &item : items)
            item.rate = rate;
        return items;
    }
    // Splits items into pieces of at most one and keeps the sign and everything else: 1.5 becomes
    // 1 and 0.5, and -2 becomes -1 and -1. An item of 0 pieces would vanish.
    static QList<Item> pieceByPiece(const QList<Item> &items)
    {
        QList<Item> all;
        // item is a copy because its pieces are overwritten. The loop's step subtracts the piece
        // the body has just set, not the original number. The last piece is the whole rest, so the
        // difference is exactly 0; rounding is for the rest before it, as 1.1 - 1 leaves a binary
        // tail.
        for (Item item : items)
            for (double rest = item.pieces; rest != 0; rest = rounded(rest - item.pieces)) {
                item.pieces = std::clamp(rest, -1.0, 1.0);
                all += item;
            }
        return all;
    }

private slots:
    // The columns must stand in the order in which add streams its values, and their names must
    // match the QFETCH and QTEST calls in price().
    void price_data()
    {
        QTest::addColumn<Article>("a");
        QTest::addColumn<Buyer>("buyer");
        QTest::addColumn<QList<Item>>("items");
        QTest::addColumn<QString>("costs"); // pieces x price, and why
        // A card id alone gives the member price 9. A rate is a percentage of the list price: 85
        // makes 8.5 of 10.
        const Buyer nobody, member{ .cardId = u"C1"_s }, card85{ .cardId = u"C1"_s, .rate = 85 },
            card95{ .cardId = u"C1"_s, .rate = 95 };
        const auto a = [](double pieces) { return Item{ .article = u"A"_s, .pieces = pieces }; };
        // The expected text holds Chinese characters, hence fromUtf8.
        const auto add
            = [](const char *name, const Article &article, const Buyer &buyer, const QList<Item> &items,
                  const char *costs) { QTest::newRow(name) << article << buyer << items << QString::fromUtf8(costs); };
        // For a single promotion and a buyer without a card, so that no member price can hide the
        // effect of the offer.
        const auto offered = [&](const char *name, const Promotion &offer, const QList<Item> &items,
                                 const char *costs) { add(name, article({ offer }), nobody, items, costs); };
        // The prices of B and S aren't here but in price(), where both cost 20 and S is special.
        const Item b6{ .article = u"B"_s, .pieces = 6 }, special{ .article = u"S"_s, .pieces = 9 };

        add("nothing on offer", article(), nobody, { a(1) }, "1 x 10");
        add("a member", article(), member, { a(2) }, "2 x 9");
        // The member price stays 9 while the list price falls to 8: a member must not pay more
        // than everyone else.
        add("a member, where all pay less", with(article(), [](Article &a) { a.listPrice = 8; }), member, { a(2) },
            "2 x 8");
        add("his day", with(article(), [](Article &a) { a.dayPrice = 8.8; }), member, { a(1) }, "1 x 8.8 会员日折扣");
        add("nobody's day", with(article(), [](Article &a) { a.dayPrice = 8.8; }), nobody, { a(1) }, "1 x 10");
        add("his card", article(), card85, { a(1) }, "1 x 8.5 会员折扣价");
        // 95 % of 10 is 9.5, which is above the member price, so 9 is charged, still with the text
        // of the card.
        add("dearer than for members", article(), card95, { a(1) }, "1 x 9 会员折扣价");
        // The typed 7 is neither lowered by the card nor by the promotion, and it carries no text.
        add("made by the cashier", article({ { .kind = ManyBoxes, .quantity = 1, .rate = 90 } }), card85,
            { { .article = u"A"_s, .price = 7 } }, "1 x 7");
        // A price of 0 differs from no price: 0 marks a present, while an unset price is worked
        // out.
        add("a present", article(), nobody, { a(1), { .article = u"A"_s, .price = 0 } }, "1 x 10, 1 x 0 赠品0元");
        add("on prescription", with(article(), [](Article &a) { a.isHerb = true; }), Buyer{ .doctorRate = 80 },
            { a(2) }, "2 x 8 医师促销价");

        // --- limits of members: two are left, the others cost what they always do ---
        const Limit three{ .days = 30, .quantity = 3, .price = 6, .bought = 1 },
            used{ .days = 30, .quantity = 3, .price = 6, .bought = 3 };
        const auto today = [](const Limit &limit) { return with(article(), [&](Article &a) { a.dayLimit = limit; }); };
        const auto days = [](const Limit &limit) { return with(article(), [&](Article &a) { a.daysLimit = limit; }); };
        add("two of five today", today(three), member, { a(5) }, "2 x 6 会员限购价, 3 x 9");
        add("two of five in a month", days(three), member, { a(5) }, "2 x 6 [新]会员限购促销价, 3 x 9");
        // The lines share one limit: the first takes one piece, the second is split at the other,
        // and the third gets none.
        add("in several lines", days(three), member, { a(1), a(2), a(1) },
            "1 x 6 [新]会员限购促销价, 1 x 6 [新]会员限购促销价, 1 x 9, 1 x 9");
        add("none left", days(used), member, { a(2) }, "2 x 9");
        // The limit is used up, so the piece may well have been bought at 6, and no more than that
        // is paid back.
        add("a cheap one comes back", days(used), member, { a(-1) }, "-1 x 6 [新]会员限购促销价");
        // Here the limit's price 9.5 is above the member price, so the lower 9 is refunded.
        add("a dear one comes back", days({ .days = 30, .quantity = 3, .price = 9.5 }), member, { a(-1) },
            "-1 x 9 [新]会员限购促销价");
        // The return frees a piece of the limit: 3 - 1 = 2 bought leaves one at 6, and the second
        // costs 9. The total is -6 + 6 + 9 = 9.
        add("and another one goes", days(used), member, { a(-1), a(2) },
            "-1 x 6 [新]会员限购促销价, 1 x 6 [新]会员限购促销价, 1 x 9");
        add("for members only", days(three), nobody, { a(2) }, "2 x 10");
        add("an offer for all is more",
            with(today(three),
                [](Article &a) { a.promotions = { { .kind = QuantityLimited, .price = 5, .quantity = 5 } }; }),
            member, { a(5) }, "5 x 5 限量促销价");

        // --- promotions ---
        const Promotion runs{ .kind = TimeLimited, .price = 5 };
        offered("for a time", runs, { a(1) }, "1 x 5 限时促销价");
        add("also with a card", article({ runs }), card85, { a(1) }, "1 x 5 限时促销价");
        offered("typed over it", runs, { { .article = u"A"_s, .price = 7 } }, "1 x 7 限时促销价");
        // A special article keeps its list price, though both the member price 9 and the
        // promotion's 5 are lower.
        add("a special price", with(article({ runs }), [](Article &a) { a.isSpecial = true; }), member, { a(1) },
            "1 x 10 商品特价");
        offered("so many in a bill", { .kind = QuantityLimited, .price = 4, .quantity = 3 }, { a(2), a(1) },
            "2 x 4 限量促销价, 1 x 4 限量促销价");
        // The quantity is counted over the whole bill: neither line exceeds 3, but together they
        // make 4.
        offered("more than that", { .kind = QuantityLimited, .price = 4, .quantity = 3 }, { a(2), a(2) }, "refused");
        // A promotion without a price falls back to the list price and keeps its text. SpendAndGet
        // differs: without a price, its goods cost 0 in a row further down.
        offered("its price was cleared", { .kind = QuantityLimited, .quantity = 3 }, { a(1) }, "1 x 10 限量促销价");
        const Promotion gift{ .kind = BuyAndGet, .price = 9.5, .quantity = 2, .gift = 1 };
        // Parts of gifts are given here: 3 / 2 x 1 = 1.5. lastOfFour switches that off.
        offered("two bring a gift", gift, { a(3) }, "3 x 9.5 买赠促销价, 1.5 x 0 赠品0元");
        // Goods and gifts draw on the same stock: 3 - 2 leaves one to give away. In the next row 3
        // - 3 leaves none, yet the price stays 9.5.
        add("only three are left", with(article({ gift }), [](Article &a) { a.most = 3; }), nobody, { a(2) },
            "2 x 9.5 买赠促销价, 1 x 0 赠品0元");
        add("and no fourth one", with(article({ gift }), [](Article &a) { a.most = 3; }), nobody, { a(3) },
            "3 x 9.5 买赠促销价");
        offered("one doesn't", gift, { a(1) }, "1 x 10");
        const Promotion half{ .kind = EverySecondHalf, .price = 9.99 };
        // Half of 9.99 is rounded to 5 before the two are added: (9.99 + 5) / 2 = 7.495. Scanned
        // separately, they show the 9.99 and the 5.
        offered("the second at half price", half, { a(2) }, "2 x 7.495 偶数半价");
        // The promotion's 12 is above the list price, so 10 is the base: (10 + 5) / 2 = 7.5.
        offered("made when it was dearer", { .kind = EverySecondHalf, .price = 12 }, { a(2) }, "2 x 7.5 偶数半价");
        offered("scanned twice", half, { a(1), a(1) }, "1 x 9.99 偶数半价, 1 x 5 偶数半价");
        // The two discounts aren't combined on one piece: one costs 80 % of 10 = 8, the other the
        // half price 5, and 13 / 2 = 6.5. The next row shows the same 13 with the half price on
        // the line without a discount.
        offered("and 80 % for all", half, at(80, { a(2) }), "2 x 6.5 偶数半价");
        offered("80 %, then another one", half, { a(1), at(80, { a(1) }).first() }, "1 x 5 偶数半价, 1 x 8 偶数半价");
        // The 0.1 at a typed price doesn't count towards the pairs, so the four others still make
        // two whole ones.
        offered("four, and a part of one at another price", half, { { u"A"_s, 0.1, 7 }, a(4) },
            "0.1 x 7, 4 x 7.495 偶数半价");
        // Sale and return cancel out to 0 pieces, so no pair is left and both lines use the list
        // price.
        offered("both come back", half, { a(2), a(-2) }, "2 x 10, -2 x 10");
        const Promotion saves{ .kind = BuyAndSave, .price = 10, .quantity = 2, .amount = 3 };
        offered("one of two comes back without a receipt", half, { a(-1) }, "-1 x 5 偶数半价");
        offered("both without a receipt", half, { a(-2) }, "-2 x 7.495 偶数半价");
        offered("or one of three, of which one was a gift", gift, { a(-1) }, "-1 x 6 买赠促销价");
        // The offer's 9.5 is refunded, although the member price 9 is lower.
        add("one of two that nobody gets more of",
            article({ { .kind = QuantityLimited, .price = 9.5, .quantity = 2 } }), member, { a(-1) },
            "-1 x 9.5 限量促销价");
        // Three cost 3 x 6 = 18, two cost 2 x 10 = 20. Whoever keeps two has paid less than they
        // cost, so nothing is refunded, and the price doesn't go below 0.
        offered("one of three without which two cost more", { .kind = ManyBoxes, .quantity = 3, .rate = 60 }, { a(-1) },
            "-1 x 0 满3盒打60折扣");
        // The refund reckons with the limit's 6 even though no card is shown; otherwise leaving
        // the card at home would bring 10.
        add("what members get cheaply comes back without the card", today(used), nobody, { a(-1) },
            "-1 x 6 会员限购价");
        // One of the two may be the present, the other cost 9 as for a member: (0 + 9) / 2 = 4.5.
        add("a present, and two come back", article(), member, { { .article = u"A"_s, .price = 0 }, a(-2) },
            "1 x 0 赠品0元, -2 x 4.5");
        add("one at a price of the cashier, and one comes back", article(), member,
            { a(-1), { .article = u"A"_s, .price = 7 } }, "-1 x 7, 1 x 7");
        // The piece on this bill cost 5, the other counts as 9: (5 + 9) / 2 = 7.
        add("one at 50 %, and two come back", article(), member, { at(50, { a(1) }).first(), a(-2) }, "1 x 5, -2 x 7");
        offered("two save 3", saves, { a(1), a(1) }, "1 x 8.5 买X盒立减Y元, 1 x 8.5 买X盒立减Y元");
        // The 3 are taken off once, not one and a half times: (30 - 3) / 3 = 9.
        offered("a third saves nothing", saves, { a(3) }, "3 x 9 买X盒立减Y元");
        // Two less one is below the quantity of 2, so the saving is lost for both lines, though
        // they keep its text.
        offered("one came back", saves, { a(2), a(-1) }, "2 x 10 买X盒立减Y元, -1 x 10 买X盒立减Y元");
        offered("saves more than it costs", { .kind = BuyAndSave, .price = 10, .quantity = 2, .amount = 50 }, { a(2) },
            "2 x 0 买X盒立减Y元");
        // Two steps of one offer: the highest one reached counts for all pieces, not just for
        // those beyond it.
        const Article boxes = article(
            { { .kind = ManyBoxes, .quantity = 3, .rate = 90 }, { .kind = ManyBoxes, .quantity = 5, .rate = 80 } });
        add("two boxes", boxes, member, { a(2) }, "2 x 9");
        add("four boxes", boxes, member, { a(2), a(2) }, "2 x 9 满3盒打90折扣, 2 x 9 满3盒打90折扣");
        add("six boxes", boxes, member, { a(6) }, "6 x 8 满5盒打80折扣");

        // --- what hangs on other articles: B costs 20, and nothing counts for S ---
        const Promotion reward{ .kind = SpendAndGet, .price = 1, .amount = 100 };
        // 120 / 100 earns one whole piece, so the line of two is split.
        offered("120 spent, one is earned", reward, { a(2), b6 }, "1 x 1 满送促销价, 1 x 10, 6 x 20");
        offered("200 spent, one and a half are", reward, { a(1.5), { .article = u"B"_s, .pieces = 10 } },
            "1.5 x 1 满送促销价, 10 x 20");
        // An open item leaves its number of pieces to priceOf: 240 / 100 gives two. In the next
        // row the stock cuts that to one.
        offered("the till says how many", reward, { b6, b6, { .article = u"A"_s, .isOpen = true } },
            "6 x 20, 6 x 20, 2 x 1 满送促销价");
        add("but only one is left", with(article({ reward }), [](Article &a) { a.most = 1; }), nobody,
            { b6, b6, { .article = u"A"_s, .isOpen = true } }, "6 x 20, 6 x 20, 1 x 1 满送促销价");
        // Two free pieces need 2 x 6 = 12, but half a B brings just 10. The third A is therefore
        // paid at 10 and counts as spent, which makes 20. The stock of 3 rules out a fourth.
        add("the last one, which four would have earned",
            with(article({ { .kind = SpendAndGet, .amount = 6 } }), [](Article &a) { a.most = 3; }), nobody,
            { a(2), { .article = u"B"_s, .pieces = 0.5 }, { .article = u"A"_s, .isOpen = true } },
            "2 x 0 满送促销价, 0.5 x 20, 1 x 10");
        offered("nothing is earned by a special price", reward, { a(1), special }, "1 x 10, 9 x 20 商品特价");
        // Each entry holds the pieces a bundle needs and the price of one in it: one A at 8 and
        // two B at 0.
        const Article bundled = with(article(), [](Article &a) {
            a.bundles[u"K"_s] = { { u"A"_s, { 1, 8 } }, { u"B"_s, { 2, 0 } } };
        });
        const auto of = [](const QString &article, double pieces) { return Item{ article, pieces, {}, u"K"_s }; };
        // Half the list price is 5, which is below the bundle's 8, so A costs 5 and still has the
        // bundle's text.
        add("a bundle at 50 %", bundled, nobody, at(50, { of(u"A"_s, 1), of(u"B"_s, 2) }),
            "1 x 5 捆绑促销价, 2 x 0 捆绑促销价");
        add("a bundle, and one more", bundled, nobody, { of(u"A"_s, 2), of(u"B"_s, 2) },
            "1 x 8 捆绑促销价, 1 x 10, 2 x 0 捆绑促销价");
        // The bundle takes the A without a discount: 5 + 8 = 13, whereas bundling the discounted
        // one would leave the other at 10.
        add("the one more at 50 %", bundled, nobody,
            { at(50, { of(u"A"_s, 1) }).first(), of(u"A"_s, 1), of(u"B"_s, 2) },
            "1 x 5, 1 x 8 捆绑促销价, 2 x 0 捆绑促销价");
        add("or at a price of the cashier", bundled, nobody, { { u"A"_s, 1, 7, u"K"_s }, of(u"A"_s, 1), of(u"B"_s, 2) },
            "1 x 7, 1 x 8 捆绑促销价, 2 x 0 捆绑促销价");
        add("one of a bundle comes back without a receipt", bundled, nobody, { a(-1) }, "-1 x 8 捆绑促销价");
        // Nothing more is in stock, but a bundle already on the bill must keep its price. The
        // return is worth the same 8, so the two cancel out.
        add("also beside the last bundle in stock", with(bundled, [](Article &a) { a.most = 0; }), nobody,
            { a(-1), of(u"A"_s, 1), of(u"B"_s, 2) }, "-1 x 8 捆绑促销价, 1 x 8 捆绑促销价, 2 x 0 捆绑促销价");
        // As doubles, 0.7 + 0.2 + 0.1 falls just short of 1, so an unrounded sum would miss the
        // bundle.
        add("a bundle, weighed in three", bundled, nobody,
            { of(u"A"_s, 0.7), of(u"A"_s, 0.2), of(u"A"_s, 0.1), of(u"B"_s, 2) },
            "0.7 x 8 捆绑促销价, 0.2 x 8 捆绑促销价, 0.1 x 8 捆绑促销价, 2 x 0 捆绑促销价");
        add("half a bundle", bundled, nobody, { of(u"A"_s, 1), of(u"B"_s, 1) }, "1 x 10, 1 x 20");
    }
    // Two bring a gift, three no more than that: the last of four may have cost as little as six for the price of four.
    void lastOfFour()
    {
        Article a = article({ { .kind = BuyAndGet, .price = 9.5, .quantity = 2, .gift = 1 } });
        a.dayPrice = 7;
        const Terms terms{ .buyer = { .cardId = u"C1"_s }, .givesPartsOfGifts = false, .articles = { { u"A"_s, a } } };
        QCOMPARE(shown(priceOf({ { .article = u"A"_s, .pieces = -1 } }, terms)), u"-1 x 6.33333 买赠促销价"_s);
    }
    // A refund finds what an older program has sold: what was over then hid the next promotion.
    void soldLongAgo_data()
    {
        QTest::addColumn<QString>("until");
        QTest::addColumn<double>("costs");
        QTest::newRow("ran") << u"2026-12-3120:00:00"_s << 5.0;
        QTest::newRow("was over") << u"2026-12-3020:00:00"_s << 10.0;
    }
    void soldLongAgo()
    {
        QFETCH(QString, until);
        // The first promotion ends at the time the row gives, and the next one has no dates at
        // all, so the order in the array decides which one is seen.
        const QJsonObject first{ { u"kind"_s, TimeLimited }, { u"price"_s, 5 }, { u"from"_s, u"2026-12-30"_s },
            { u"until"_s, until } },
            next{ { u"kind"_s, QuantityLimited }, { u"price"_s, 4 }, { u"quantity"_s, 3 } },
            article{ { u"list"_s, 10 }, { u"promotions"_s, QJsonArray{ first, next } } };
        // These terms go through BillTerms::read, unlike those of the other tests, so the JSON
        // keys and the form of the times are tested too. A rate of 100 takes nothing off.
        const Terms terms = BillTerms::read({ { u"time"_s, u"2026-12-3110:00:00"_s },
            { u"buyer"_s, QJsonObject{ { u"rate"_s, 100 } } }, { u"articles"_s, QJsonObject{ { u"A"_s, article } } } });
        QTEST(priceOf({ { .article = u"A"_s } }, terms).worth(), "costs");
    }
    // What the whole bill gets: A costs 10, B 20.
    void wholeBill_data()
    {
        QTest::addColumn<QList<Item>>("items");
        QTest::addColumn<double>("worth");
        QTest::addColumn<QString>("rebates");
        const auto of = [](const QString &article, double pieces) { return Item{ article, pieces }; };
        const QList<Item> both{ of(u"A"_s, 3), of(u"B"_s, 2) };
        QTest::newRow("nothing") << QList{ of(u"A"_s, 3) } << 30.0 << QString();
        QTest::newRow("more than 50") << both << 70.0 << u"满50减5：满 50.00 元，优惠 5.00 元"_s;
        // At priority 1, 20 % of 120 = 24 beats 5. Priority 2 adds its 3, measured against the
        // full 120: after the first rebate only 96 would be left, too little for its 100.
        QTest::newRow("the better one of a priority, and another one")
            << QList{ of(u"A"_s, 8), of(u"B"_s, 2) } << 120.0
            << u"满100打8折：满 100.00 元，优惠 24.00 元, 满100减3：满 100.00 元，优惠 3.00 元"_s;
        QTest::newRow("all of it comes back without a receipt") << QList{ of(u"A"_s, -3),
            of(u"B"_s, -2) } << -70.0 << u"满50减5：没有小票的退货满 50.00 元，少退 5.00 元"_s;
        // Goods bought and goods brought back are weighed separately when one side outweighs the
        // other: the 60 bought reach 50, though the net sum is 40.
        QTest::newRow("60 bought, and something comes back")
            << QList{ of(u"A"_s, -2), of(u"B"_s, 3) } << 40.0 << u"满50减5：满 50.00 元，优惠 5.00 元"_s;
        QTest::newRow("60 come back, and something is bought")
            << QList{ of(u"A"_s, 2), of(u"B"_s, -3) } << -40.0 << u"满50减5：没有小票的退货满 50.00 元，少退 5.00 元"_s;
        // Both sides reach 50 but cancel out, so there is neither a rebate nor a deduction.
        QTest::newRow("60 bought and 60 brought back") << QList{ of(u"A"_s, 6), of(u"B"_s, -3) } << 0.0 << QString();
        QTest::newRow("a special price doesn't count") << QList{ of(u"S"_s, 9) } << 180.0 << QString();
        // The price of C equals its rebatedFrom of 1.1, so that bound is inclusive.
        QTest::newRow("just dear enough to count")
            << QList{ of(u"C"_s, 50) } << 55.0 << u"满50减5：满 50.00 元，优惠 5.00 元"_s;
        // The threshold is compared with the discounted sum, 75 % of 70 = 52.5.
        QTest::newRow("at 75 %") << at(75, both) << 52.5 << u"满50减5：满 50.00 元，优惠 5.00 元"_s;
        QTest::newRow("a present stays one") << at(75, { of(u"B"_s, 1), Item{ u"A"_s, 1, 0 } }) << 15.0 << QString();
    }
    void wholeBill()
    {
        QFETCH(QList<Item>, items);
        // The first number of a large bill is its priority: within one, a single rebate is chosen,
        // and different ones add up. After the text come the sum to reach, the amount off and, for
        // the second, a percentage to pay.
        const Terms terms{ .articles
            = { { u"A"_s, { .listPrice = 10, .rebatedFrom = 0 } }, { u"B"_s, { .listPrice = 20, .rebatedFrom = 0 } },
                { u"C"_s, { .listPrice = 1.1, .rebatedFrom = 1.1 } },
                { u"S"_s, { .listPrice = 20, .isSpecial = true } } },
            .largeBills
            = { { 1, u"满50减5"_s, 50, 5 }, { 1, u"满100打8折"_s, 100, 0, 80 }, { 2, u"满100减3"_s, 100, 3 } } };
        const BillPrice bill = priceOf(items, terms);
        QTEST(bill.worth(), "worth");
        QStringList rebates;
        for (const Rebate &rebate : bill.rebates)
            rebates += rebate.text;
        QTEST(rebates.join(u", "_s), "rebates");
        // Compares the goods alone; the rebates of the split bill aren't checked.
        QCOMPARE(priceOf(pieceByPiece(items), terms).worth(), bill.worth());
    }

    // The rows vary A, the buyer and the items; what they have in common is set here.
    void price()
    {
        QFETCH(Article, a);
        QFETCH(Buyer, buyer);
        QFETCH(QList<Item>, items);
        // B needs the same bundles as A, because a bundle is made up of both articles.
        const Article b{ .listPrice = 20, .bundles = a.bundles }, special{ .listPrice = 20, .isSpecial = true };
        const Terms terms{ .buyer = buyer,
            .lowestMemberPriceWins = true,
            .articles = { { u"A"_s, a }, { u"B"_s, b }, { u"S"_s, special } } };
        const BillPrice bill = priceOf(items, terms);
        QTEST(shown(bill), "costs");
        // The pieces of an open item depend on the rest of the bill, so it can't be split
        // beforehand. The rows put it last, and no row may have an empty list, as last() needs an
        // item.
        if (items.last().isOpen)
            return;
        const double costs = bill.worth();
        QCOMPARE(priceOf(pieceByPiece(items), terms).worth(), costs);
        // Reverses the fetched copy in place, so it has to come after the checks that use the
        // original order.
        std::ranges::reverse(items);
        QCOMPARE(priceOf(items, terms).worth(), costs);
    }
};

// Runs without a GUI, so no display is needed. The moc file is included below because the class
// with Q_OBJECT is defined in this source file and not in a header.
QTEST_GUILESS_MAIN(BillPriceTest)
#include "BillPriceTest.moc"
