#include "client/retail/bill/Tenders.h"
#include "client/retail/bill/Refusals.h"

#include <QTest>

using namespace Qt::StringLiterals;

class TendersTest : public QObject
{
    Q_OBJECT

    struct Given // typed after the way to pay was chosen; empty: as proposed
    {
        QString method, amount = {};
    };

    // Cash, a bank card, a voucher, and what a customer's own card holds. Two of them have one name.
    static void fill(Dataset &rows)
    {
        int number = 0;
        for (const auto &[kind, name] : { std::pair(Tenders::cash, u"现金"_s), { QString(), u"银行卡"_s },
                 { QString(), u"代金券"_s }, { Tenders::storedValue, u"储值卡"_s } }) {
            rows.append();
            rows.set({ { u"RowID"_s, ++number }, { u"kind"_s, kind }, { u"jsfsid"_s, name },
                { u"jsfsmch"_s, name == u"代金券" ? u"银行卡"_s : name } });
            if (kind == Tenders::storedValue)
                rows.set(u"cardid", u"C1"_s);
            rows.post();
        }
    }

private slots:
    void paying_data()
    {
        QTest::addColumn<double>("sum");
        QTest::addColumn<double>("rebate");
        QTest::addColumn<QList<Given>>("given");
        QTest::addColumn<double>("roundOff");
        QTest::addColumn<double>("cash"); // kept
        QTest::addColumn<double>("change");
        QTest::addColumn<QString>("refused");
        const auto add = [](const char *name, double sum, double rebate, const QList<Given> &given, double roundOff,
                             double cash, double change, const QString &refused = {}) {
            QTest::newRow(name) << sum << rebate << given << roundOff << cash << change << refused;
        };
        const QString cash = u"现金"_s, card = u"银行卡"_s, voucher = u"代金券"_s;
        add("exactly", 12.34, 0, { { cash } }, 0.04, 12.3, 0);
        add("rounded up", 12.36, 0, { { cash } }, -0.04, 12.4, 0);
        add("a note of 20", 12.34, 0, { { cash, u"20"_s } }, 0.04, 12.3, 7.7);
        add("part by card", 12.3, 0, { { card, u"5"_s }, { cash, u"20"_s } }, 0, 7.3, 12.7);
        add("the rest in cash", 12.3, 0, { { card, u"5"_s }, { cash } }, 0, 7.3, 0);
        add("three ways", 12.3, 0, { { voucher, u"2"_s }, { card, u"5"_s }, { cash } }, 0, 5.3, 0);
        add("the customer thinks again", 12.3, 0, { { cash }, { card } }, 0, 0, 0);
        add("again about the rest", 12.3, 0, { { u"储值卡"_s, u"5"_s }, { card }, { cash } }, 0, 7.3, 0);
        add("again about it all", 12.3, 0, { { u"储值卡"_s }, { cash } }, 0, 12.3, 0);
        add("rebate", 12.3, 2, { { cash } }, 0, 10.3, 0);
        add("too much by card", 12.3, 0, { { card, u"20"_s } }, 0, 0, 0, u"非现金实收金额汇总不能大于"_s);
        add("too little", 12.3, 0, { { cash, u"10"_s } }, 0, 0, 0, u"还差 2.30 元"_s);
        add("money back", -30, 0, { { cash } }, 0, -30, 0);
        add("back as it was paid, without cents", -12.34, 0, { { cash } }, -0.04, -12.3, 0);
        add("part of it to the card", -30, 0, { { card, u"-10"_s }, { cash } }, 0, -20, 0);
        add("paid out by bank", 16.8, 0, { { card, u"-100"_s }, { cash, u"116.8"_s } }, 0, 0, 0,
            u"正常销售银行卡不能为负数"_s);
        add("back without a minus", -30, 0, { { card, u"10"_s }, { cash } }, 0, 0, 0, u"银行卡要填负数,例如 -10"_s);
        add("cash without a minus", -30, 0, { { cash, u"30"_s } }, 0, 0, 0, u"现金要填负数,例如 -30"_s);
        add("too little back", -30, 0, { { cash, u"-20"_s } }, 0, 0, 0, u"退货时找零不能为正"_s);
    }
    void paying()
    {
        QFETCH(double, sum);
        QFETCH(double, rebate);
        QFETCH(QList<Given>, given);
        QFETCH(QString, refused);
        Dataset rows({ { u"RowID"_s, Rows::Kind::Integer }, { u"kind"_s }, { u"jsfsid"_s }, { u"jsfsmch"_s },
            { u"shkje"_s, Rows::Kind::Number }, { u"sshje"_s, Rows::Kind::Number }, { u"zhaol"_s, Rows::Kind::Number },
            { u"moling"_s, Rows::Kind::Number }, { u"cardid"_s } });
        fill(rows);
        Tenders tenders(rows, sum, sum);
        tenders.setRebate(rebate);
        for (const Given &each : given) {
            tenders.choose(each.method);
            QCOMPARE(rows.text(u"jsfsid"), each.method);
            if (!each.amount.isEmpty())
                rows.set(u"shkje", each.amount);
        }
        try {
            tenders.settle();
            QCOMPARE(refused, QString());
        } catch (const FieldRefused &refusal) {
            QVERIFY2(!refused.isEmpty() && refusal.text.contains(refused), qPrintable(refusal.text));
            return;
        }
        rows.locate({ { u"kind"_s, Tenders::cash } });
        QTEST(tenders.roundOff(), "roundOff");
        QTEST(rows.number(u"sshje"), "cash");
        QTEST(rows.number(u"zhaol"), "change");
    }

    void rebateAfterTheMoney()
    {
        Dataset rows({ { u"kind"_s }, { u"shkje"_s, Rows::Kind::Number }, { u"sshje"_s, Rows::Kind::Number },
            { u"zhaol"_s, Rows::Kind::Number }, { u"moling"_s, Rows::Kind::Number }, { u"jsfsid"_s }, { u"jsfsmch"_s },
            { u"RowID"_s }, { u"cardid"_s } });
        fill(rows);
        Tenders tenders(rows, 12.3, 12.3);
        tenders.choose(u"现金"_s);
        rows.set(u"shkje", 20);
        tenders.setRebate(2);
        QCOMPARE(rows.number(u"shkje"), 20);
        QCOMPARE(rows.number(u"sshje"), 10.3);
    }

    // Nobody pays more for it, gets more back, or is paid for what costs nothing.
    void rebateAboveTheBill()
    {
        Dataset rows({ { u"kind"_s }, { u"shkje"_s, Rows::Kind::Number }, { u"sshje"_s, Rows::Kind::Number },
            { u"zhaol"_s, Rows::Kind::Number }, { u"moling"_s, Rows::Kind::Number }, { u"jsfsid"_s }, { u"jsfsmch"_s },
            { u"RowID"_s }, { u"cardid"_s } });
        fill(rows);
        for (const auto &[sum, rebate] :
            { std::pair(12.3, 15.0), { 12.3, -1.0 }, { 0.0, 5.0 }, { 0.0, -5.0 }, { -12.3, -15.0 }, { -12.3, 1.0 } }) {
            Tenders tenders(rows, sum, sum);
            QVERIFY_THROWS_EXCEPTION(FieldRefused, tenders.setRebate(rebate));
            QCOMPARE(tenders.due(), sum);
        }
    }
};

QTEST_GUILESS_MAIN(TendersTest)
#include "TendersTest.moc"
