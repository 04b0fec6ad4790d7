#include "client/retail/bill/BillPosting.h"
#include "client/retail/bill/PayableBill.h"
#include "client/retail/bill/Tenders.h"
#include "platform/data/Rounding.h"
#include "tests/client/retail/OpenTill.h"

#include <thread>

// Eight tills sell the same article as fast as they can, where nobody may sell what isn't there, or pay with what a
// card doesn't hold.
class TillsAtOnceTest : public QObject, OpenTill
{
    Q_OBJECT

    // Sells single boxes until there are none, or the card that pays is empty. Answers how many.
    int sellAll(const QString &name, const QString &code, const QString &card) const
    {
        Database database(shop.connection());
        IniFile own{ {} };
        Session cashier(database, own);
        cashier.setUser(session.user());
        const RetailProfile profile;
        TillSettings settings = readTillSettings(cashier, profile);
        settings.tillId = name;
        const Definition definition(cashier, profile.type);
        const auto nothing = [](const QString &) {};
        Counter counter{ .hint = nothing, .warn = nothing, .show = [](QStringView, const QString &) {} };
        BillHead head(cashier, settings, definition);
        BillLines lines(cashier, profile, settings, definition, head, counter);

        head.begin();
        for (int sold = 0;; ++sold, head.next()) {
            try {
                lines.open();
                lines.start();
                lines.lookUp(u"spbh"_s, code);
                lines.lookUp(u"pihao"_s, {});
                lines.store();
                head.store();
                PayableBill bill(database, head.serial());
                Tenders cash(bill.tenders, lines.totals().listed, lines.totals().paid);
                cash.choose(card.isEmpty() ? cashBook : cardBook);
                bill.tenders.set(u"cardid", card);
                cash.settle();
                BillPosting(cashier, bill).post(cash);
            } catch (const Refused &refused) {
                if (!refused.text.contains(card.isEmpty() ? u"库存不足" : u"余额"))
                    qWarning("%s", qPrintable(refused.text));
                return sold;
            }
        }
    }

    int sellAtOnce(const QString &code, const QString &card = {}) const
    {
        std::atomic_int sold = 0;
        QList<std::thread *> tills;
        for (int i = 1; i <= 8; ++i)
            tills += new std::thread([&, i] { sold += sellAll(u"LS%1"_s.arg(i), code, card); });
        for (std::thread *const till : tills) {
            till->join();
            delete till;
        }
        return sold;
    }

private slots:
    void oneCard()
    {
        const QString left = u"select ye from Base_Info_Card where CardCode = '7WWW00002'"_s;
        const double money = number(left);
        const int sold
            = sellAtOnce(u"01020003"_s, value(u"select CardID from Base_Info_Card where CardCode = '7WWW00002'"_s));
        QCOMPARE(sold, int(money / 6.8));
        QCOMPARE(number(left), rounded(money - sold * 6.8));
        QCOMPARE(faults(), QString());
    }

    void notOneTooMany()
    {
        setUp(u"允许零售负库存"_s, u"否"_s);
        const QString code = u"01040007"_s;
        const int there = int(stock(code));
        const double cash = book(u"现金"_s);
        QCOMPARE(sellAtOnce(code), there);
        QCOMPARE(stock(code), 0.0);
        QCOMPARE(book(u"现金"_s), cash + there * 11.8);
        QCOMPARE(faults(), QString());
    }

    // Its settings came with a copy of the disk. The server says itself from where it is asked.
    void twoComputers()
    {
        const TillSettings first = readTillSettings(session, {});
        const QTemporaryDir copied;
        Database database(shop.connection());
        AtTheTill other(database, copied.path(), u"other"_s);
        other.setUp(u"系统控制"_s, u"款台标识"_s, first.tillId);
        const TillSettings second = readTillSettings(other.session, {});
        QCOMPARE(second.tillId, first.tillId); // its own connection of a moment ago
        database.run(u"set search_path = public, pg_catalog"_s);
        shop.database().run(
            u"create function inet_client_addr() returns inet language sql return cast('192.0.2.7' as inet)"_s);
        QVERIFY_THROWS_EXCEPTION(Refused, readTillSettings(other.session, {}));
        shop.database().run(u"notify remembered"_s); // as after a lost connection
        database.run(u"select"_s);
        QVERIFY(!takenMeanwhile(other.session, second).isEmpty());
    }
};

QTEST_MAIN(TillsAtOnceTest)
#include "TillsAtOnceTest.moc"
