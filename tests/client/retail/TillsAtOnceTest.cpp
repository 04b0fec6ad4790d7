#include "client/retail/bill/BillPosting.h"
#include "client/retail/bill/PayableBill.h"
#include "client/retail/bill/Tenders.h"
#include "tests/client/retail/OpenTill.h"

#include <thread>

// Eight tills sell the same article as fast as they can, where nobody may sell what isn't there.
class TillsAtOnceTest : public QObject, OpenTill
{
    Q_OBJECT

    // Sells single boxes until there are none. Answers how many.
    int sellAll(const QString &name, const QString &code) const
    {
        Database database(shop.connection());
        IniFile own{ {} };
        Session cashier(database, own);
        cashier.setUser(session.user());
        const RetailProfile profile;
        TillSettings settings = readTillSettings(cashier, profile);
        settings.ktid = name;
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
                PayableBill bill(database, head.lshh());
                Tenders cash(bill.tenders, lines.totals().listed, lines.totals().paid);
                cash.choose(u"现金"_s);
                cash.settle();
                BillPosting(cashier, settings, bill).post(cash);
            } catch (const Refused &refused) {
                if (!refused.text.contains(u"库存不足"))
                    qWarning("%s", qPrintable(refused.text));
                return sold;
            }
        }
    }

private slots:
    void notOneTooMany()
    {
        setUp(u"允许零售负库存"_s, u"否"_s);
        const QString code = u"01040007"_s;
        const int there = int(stock(code));
        const double cash = book(u"现金"_s);
        std::atomic_int sold = 0;
        QList<std::thread *> tills;
        for (int i = 1; i <= 8; ++i)
            tills += new std::thread([&, i] { sold += sellAll(u"LS%1"_s.arg(i), code); });
        for (std::thread *const till : tills) {
            till->join();
            delete till;
        }
        QCOMPARE(sold, there);
        QCOMPARE(stock(code), 0.0);
        QCOMPARE(book(u"现金"_s), cash + there * 11.8);
        QCOMPARE(faults(), QString());
    }
};

QTEST_MAIN(TillsAtOnceTest)
#include "TillsAtOnceTest.moc"
