#include "client/retail/monitor/RetailMonitor.h"
#include "client/query/QueryWindow.h"
#include "shared/parcel/CodePage.h"
#include "tests/client/retail/OpenTill.h"

// What the manager sees of a till, and the cashier's receipt at the end of her shift.
class RetailMonitorTest : public QObject, OpenTill
{
    Q_OBJECT

private slots:
    void takingsAndTheirReceipt()
    {
        const QString printer = folder.filePath(u"printer"_s);
        setUp(u"业务控制"_s, u"打印前提示"_s, u"否"_s);
        setUp(u"打印机"_s, u"端口"_s, printer);
        open();
        QueryWindow monitor(session, retailMonitor(session));
        monitor.resize(1170, 600);
        QTRY_VERIFY(!monitor.isBusy());
        QCOMPARE(monitor.rows(0).count(), 0);

        scan(u"01020003"_s);
        payCash();
        scan(u"01020011"_s);
        payCash();
        monitor.commands().action(u"query")->trigger();
        QTRY_COMPARE(monitor.rows(2).count(), 2);
        QCOMPARE(monitor.rows(0).text(u"shky"), session.user().name);
        QCOMPARE(monitor.rows(0).number(u"sshje"), 6.8 + 12.6);
        QCOMPARE(monitor.rows(1).text(u"jsfsmch"), u"现金"_s);
        picture(&monitor, u"monitor"_s);

        for (const QString &run : { u"1"_s, u"2"_s }) {
            const Answer begins(u"开始打印收款对账单"_s);
            monitor.commands().action(u"print")->trigger();
            const QString receipt = fromCodePage(readFile(printer).value());
            QVERIFY2(receipt.contains(u"单号："_s + run) && receipt.contains(u"19.40"_s), qPrintable(receipt));
        }
        QCOMPARE(value(u"select (select start_rq || start_time from ls_pos_jkdysj where xlh = 2) = "
                       u"(select end_rq || end_time from ls_pos_jkdysj where xlh = 1)"_s),
            u"true"_s);
    }
};

QTEST_MAIN(RetailMonitorTest)
#include "RetailMonitorTest.moc"
