#include "client/retail/bill/PriceRules.h"
#include "client/retail/bill/LineAmounts.h"
#include "client/retail/bill/Refusals.h"

#include <QTest>

using namespace Qt::StringLiterals;

class PriceRulesTest : public QObject
{
    Q_OBJECT

    // Listed at 10, for members 9, on member days 8.8.
    static PricedLine goods(double quantity = 1, double others = 0)
    {
        return { .listPrice = 10,
            .memberPrice = 9,
            .dayPrice = 8.8,
            .hasMemberPrice = true,
            .joinsMemberDay = true,
            .joinsCardRate = true,
            .quantity = quantity,
            .price = 10,
            .usualPrice = 10,
            .others = others,
            .before = others,
            .paid = others };
    }
    // The first of several lines, stored again after the others.
    static PricedLine first(double others, int kind = ListPrice, double price = 10)
    {
        PricedLine line = goods(1, others);
        line.before = 0;
        line.kind = kind;
        line.price = price;
        return line;
    }
    static Offers offer(const Promotion &promotion) { return { .promotion = promotion }; }

private slots:
    void price_data()
    {
        QTest::addColumn<PricedLine>("line");
        QTest::addColumn<Offers>("offers");
        QTest::addColumn<Buyer>("buyer");
        QTest::addColumn<double>("price");
        QTest::addColumn<int>("kind");
        const auto add
            = [](const char *name, const PricedLine &line, const Offers &offers, const Buyer &buyer, double price,
                  int kind) { QTest::newRow(name) << line << offers << buyer << price << kind; };
        const Buyer nobody, member{ .cardId = u"C1"_s }, card90{ .cardId = u"C1"_s, .rate = 90 },
            card85{ .cardId = u"C1"_s, .rate = 85 };
        PricedLine kept = goods();
        kept.isPriceKept = true;
        kept.price = 7;
        PricedLine special = goods();
        special.isSpecial = true;
        PricedLine herb = goods();
        herb.isHerb = true;
        PricedLine noMemberPrice = goods();
        noMemberPrice.hasMemberPrice = false;
        noMemberPrice.quantity = 2;
        PricedLine gift = goods();
        gift.spent = 250;
        PricedLine broughtBack = gift;
        broughtBack.isQuantityKept = true;
        broughtBack.alike = -1;
        PricedLine thirdGift = gift;
        thirdGift.rewardsBefore = 2;

        add("nothing on offer", goods(), {}, nobody, 10, ListPrice);
        add("member day", goods(), { .isMemberDay = true }, member, 8.8, MemberPrice);
        add("member day without a card", goods(), { .isMemberDay = true }, nobody, 10, ListPrice);
        add("card of 100 gives none", goods(), {}, member, 10, ListPrice);
        add("card", goods(), {}, card85, 8.5, MemberPrice);
        add("dearer than the member price", goods(), { .lowestMemberPriceWins = true },
            Buyer{ .cardId = u"C1"_s, .rate = 95 }, 9, MemberPrice);

        const DayLimit twoADay{ .quantity = 2, .price = 6, .bought = 1 };
        const DayLimit usedUp{ .quantity = 2, .price = 6, .bought = 2 };
        add("limit a day", goods(), { .dayLimit = twoADay }, member, 6, MemberLimit);
        add("the limit is reached", goods(2), { .dayLimit = usedUp }, member, 9, ListPrice);
        add("reached, no member price", noMemberPrice, { .dayLimit = usedUp }, member, 10, ListPrice);

        const Promotion now{
            .kind = TimeLimited, .price = 5, .from = u"2026-12-3108:00:00"_s, .until = u"2026-12-3120:00:00"_s
        };
        const Promotion over{
            .kind = TimeLimited, .price = 5, .from = u"2026-12-3008:00:00"_s, .until = u"2026-12-3020:00:00"_s
        };
        add("for a time", goods(), offer(now), card90, 5, TimeLimited);
        add("time is over", goods(), offer(over), nobody, 10, ListPrice);
        add("typed over it", kept, offer(now), nobody, 7, ListPrice);
        add("few of them", goods(1, 2), offer({ .kind = QuantityLimited, .price = 4, .quantity = 3 }), nobody, 4,
            QuantityLimited);
        add("buy 2 get 1", goods(2), offer({ .kind = BuyAndGet, .price = 9.5, .quantity = 2, .gift = 1 }), nobody, 9.5,
            BuyAndGet);
        add("price was cleared", goods(), offer({ .kind = QuantityLimited, .quantity = 3 }), nobody, 10,
            QuantityLimited);
        add("saves more than it costs", goods(2),
            offer({ .kind = BuyAndSave, .price = 10, .quantity = 2, .amount = 50 }), nobody, 0, BuyAndSave);
        add("buy 2 get 1, no price made", goods(2), offer({ .kind = BuyAndGet, .quantity = 2, .gift = 1 }), nobody, 10,
            BuyAndGet);
        add("buy 1 get none", goods(1), offer({ .kind = BuyAndGet, .price = 9.5, .quantity = 2, .gift = 1 }), nobody,
            10, ListPrice);
        add("250 spent, one for each 100", gift, offer({ .kind = SpendAndGet, .price = 1, .amount = 100 }), nobody, 1,
            SpendAndGet);
        add("one in another line comes back", broughtBack, offer({ .kind = SpendAndGet, .price = 1, .amount = 100 }),
            nobody, 10, ListPrice);
        add("two have been given", thirdGift, offer({ .kind = SpendAndGet, .price = 1, .amount = 100 }), nobody, 10,
            ListPrice);
        add("second of two", goods(1, 1), offer({ .kind = EverySecondHalf, .price = 9.99 }), nobody, 5,
            EverySecondHalf);
        add("third of three", goods(1, 2), offer({ .kind = EverySecondHalf, .price = 9.99 }), nobody, 9.99,
            EverySecondHalf);
        add("the first stored again", first(2), offer({ .kind = EverySecondHalf, .price = 9.99 }), nobody, 9.99,
            EverySecondHalf);
        add("two in one line", goods(2), offer({ .kind = EverySecondHalf, .price = 9.99 }), nobody, 7.495,
            EverySecondHalf);
        add("both come back at once", goods(-2, 2), offer({ .kind = EverySecondHalf, .price = 9.99 }), nobody, 7.495,
            EverySecondHalf);
        const Offers saving = offer({ .kind = BuyAndSave, .price = 10, .quantity = 2, .amount = 3 });
        add("two save 3", goods(1, 1), saving, nobody, 8.5, BuyAndSave);
        add("so does the first", first(1), saving, nobody, 8.5, BuyAndSave);
        add("a third changes nothing", goods(1, 2), saving, nobody, 10, BuyAndSave);
        add("three in one line", goods(3), saving, nobody, 9, BuyAndSave);
        add("one is left", first(0, BuyAndSave, 8.5), saving, nobody, 10, BuyAndSave);
        add("one came back before", goods(2, -1), saving, nobody, 10, BuyAndSave);

        const Promotion three{ .kind = ManyBoxes, .quantity = 3, .rate = 90 },
            five{ .kind = ManyBoxes, .quantity = 5, .rate = 80 };
        const Offers boxes{ .promotion = three, .manyBoxes = { five, three } };
        add("four boxes", goods(2, 2), boxes, nobody, 9, ManyBoxes);
        add("six boxes", goods(6), boxes, nobody, 8, ManyBoxes);
        add("two boxes", goods(2), boxes, member, 9, ListPrice);

        const DaysLimit monthly{ .days = 30, .quantity = 1, .price = 3 };
        DaysLimit tooSoon = monthly;
        tooSoon.bought = 1;
        add("again after a month", goods(), { .daysLimit = monthly }, member, 3, MemberLimit);
        add("a day too soon", goods(), { .daysLimit = tooSoon }, member, 9, ListPrice);
        add("back at what it cost", goods(-1), { .daysLimit = tooSoon }, member, 3, MemberLimit);
        add("no member", goods(), { .daysLimit = monthly }, nobody, 10, ListPrice);

        add("doctor", herb, {}, Buyer{ .doctorRate = 80 }, 8, DoctorPrice);
        add("card was taken back", first(0, MemberPrice, 8.5), {}, nobody, 10, ListPrice);
        add("discount of the cashier", kept, { .isMemberDay = true }, card90, 7, ListPrice);
        add("special price wins", special, offer(now), card90, 10, SpecialPrice);
    }
    void price()
    {
        QFETCH(PricedLine, line);
        QFETCH(Offers, offers);
        QFETCH(Buyer, buyer);
        findPrice(line, { .offers = offers, .buyer = buyer, .now = u"2026-12-3110:00:00"_s });
        QTEST(line.price, "price");
        QTEST(line.kind, "kind");
    }

    // Of five, two are left at the low price: three cost what they always do, unless something else is cheaper for all.
    void aboveALimit()
    {
        const Offers today{ .dayLimit = DayLimit{ .quantity = 3, .price = 6, .bought = 1 } },
            monthly{ .daysLimit = DaysLimit{ .days = 30, .quantity = 2, .price = 6 } };
        for (const Offers &offers : { today, monthly }) {
            PricedLine line = goods(5);
            findPrice(line, { .offers = offers, .buyer = { .cardId = u"C1"_s } });
            QCOMPARE(line.price, 6.0);
            QCOMPARE(line.quantity, 2.0);
            QCOMPARE(line.rest, 3.0);
            QCOMPARE(line.warnings.size(), 1);
        }
        PricedLine line = goods(5);
        Offers also = today;
        also.promotion = Promotion{ .kind = QuantityLimited, .price = 5, .quantity = 5 };
        findPrice(line, { .offers = also, .buyer = { .cardId = u"C1"_s } });
        QCOMPARE(line.quantity, 5.0);
        QCOMPARE(line.rest, 0.0);
    }

    void moreThanThereMayBe()
    {
        PricedLine line = goods(2, 2);
        QVERIFY_THROWS_EXCEPTION(
            Withdrawn, findPrice(line, { .offers = offer({ .kind = QuantityLimited, .price = 4, .quantity = 3 }) }));
    }

    void amounts()
    {
        const LineAmounts sold = amountsOf(1, 11.3, 12, 13, 8).value();
        QCOMPARE(sold.je, 10.0);
        QCOMPARE(sold.she, 1.3);
        QCOMPARE(sold.ml, 2.0);
        QCOMPARE(sold.zhkje, 0.7);
        QCOMPARE(amountsOf(3, 1.005, 2, 0, 0)->sshje, 3.02);
        QVERIFY(!amountsOf(1, 5, 0, 13, 3));
    }
};

QTEST_GUILESS_MAIN(PriceRulesTest)
#include "PriceRulesTest.moc"
