#include "client/retail/bill/BillPosting.h"
#include "client/retail/bill/PayableBill.h"
#include "client/retail/bill/Tenders.h"
#include "client/retail/slips/Settlement.h"
#include "client/retail/slips/SlipLists.h"
#include "client/retail/slips/SlipStation.h"
#include "tests/client/retail/OpenTill.h"

// A clerk prices goods, and a cashier takes the money.
class SlipTest : public QObject, OpenTill
{
    Q_OBJECT

    std::unique_ptr<TLs_pos_huajia> station;

    static void turnTo(QWidget &window)
    {
        window.show();
        window.activateWindow();
        QVERIFY(QTest::qWaitForWindowActive(&window));
        window.setFocus();
    }

    // At another till.
    SoldBill payCash(const QString &lshh)
    {
        PayableBill bill(shop.database(), lshh);
        Tenders cash(bill.tenders, bill.sum(u"ysje"), bill.sum(u"sshje"));
        cash.choose(u"现金"_s);
        cash.settle();
        BillPosting(session, readTillSettings(session, {}), bill).post(cash);
        return findBill(session, lshh);
    }

private slots:
    void priced()
    {
        station = std::make_unique<TLs_pos_huajia>(
            session, ModuleCall{ .function = u"Ls_pos_huajia813"_s, .caption = {}, .parameter = u"813"_s });
        station->resize(1366, 603);
        station->show();
        QVERIFY(QTest::qWaitForWindowActive(station.get()));
        station->setFocus();
        scan(u"01020001"_s);
        scan(u"01040007"_s);
        QCOMPARE(station->lines().totals().paid, 16.8 + 11.8);
        picture(station.get(), u"slip-station"_s);
        {
            const Answer prints(u"零售打印提示"_s, u"Esc"_s);
            const Answer handsOver(u"划价结账"_s, [] {
                picture(QApplication::activeModalWidget(), u"slip-hand-over"_s);
                press(u"Return"_s);
            });
            press(u"F12"_s);
        }
        QCOMPARE(station->lines().totals().count, 0);
        QCOMPARE(value(u"select sshje from tmp_pos_mast_hj"_s), u"28.6"_s);
        scan(u"01020003"_s); // the next customer
        QCOMPARE(station->lines().totals().count, 1);
        picture(station.get(), u"slip-station-next"_s);

        const SoldBill slip = lastBill(session, station->settings(), u"813"_s);
        QCOMPARE(slip.head.first().text(u"xiaoph"), value(u"select xiaoph from tmp_pos_mast_hj"_s));
        QCOMPARE(slip.lines.count(), 2);
    }

    // Of two cashiers who open one slip, only the first can be paid for it.
    void paidOnce()
    {
        const double before = stock(u"01020001"_s), inTheDrawer = book(u"现金"_s);
        TLs_huajia_jiesuan settlement(session);
        settlement.resize(1170, 600);
        turnTo(settlement);
        const auto find = [&] {
            type(value(u"select right(xiaoph, 3) from tmp_pos_mast_hj"_s));
            press(u"Return"_s);
            picture(&settlement, u"settlement"_s);
        };
        find();
        {
            const Answer gone(u"已经结算"_s), checkout(u"收款结帐"_s, [&, this] {
                payCash(value(
                    u"select lshh_new from SBP_ls_huajia_jiesuan((select lshh from tmp_pos_mast_hj), 'LSC', 'WWW', '%1')"_s
                        .arg(session.user().id)));
                press(u"1, Return, Return, Return"_s);
                press(u"Esc"_s);
            });
            press(u"Return"_s);
        }
        QCOMPARE(stock(u"01020001"_s), before - 1);
        QCOMPARE(book(u"现金"_s), inTheDrawer + 28.6);

        turnTo(*station); // where the next customer's goods are
        {
            const Answer prints(u"零售打印提示"_s, u"Esc"_s), handsOver(u"划价结账"_s);
            press(u"F12"_s);
        }
        turnTo(settlement);
        find();
        {
            const Answer prints(u"零售打印提示"_s, u"Esc"_s), checkout(u"收款结帐"_s, u"1, Return, Return, Return"_s);
            press(u"Return"_s);
        }
        QCOMPARE(value(u"select count(*) from tmp_pos_mast_hj"_s), u"0"_s);
        QCOMPARE(value(u"select string_agg(sshje::text, ' ' order by lshh) from retmast"_s), u"28.6 6.8"_s);
    }

    // A slip of yesterday can't be paid until somebody takes it up again; the stopped ones go all at once.
    void stoppedSlips()
    {
        for (const QString &slip : { u"LSA1"_s, u"LSA2"_s })
            shop.database().run(u"insert into tmp_pos_mast_hj (xiaoph, lshh, rq) values (:slip, :slip, '2020-01-01')"_s,
                { { u"slip"_s, slip } });
        const TLs_huajia_jiesuan settlement(session);
        const std::unique_ptr<QWidget> manager(slipManager(session));
        manager->resize(1170, 600);
        turnTo(*manager);
        picture(manager.get(), u"slip-manager"_s);
        {
            const Answer sure(u"确定要恢复划价单吗？"_s, u"Tab, Return"_s), done(u"日期已经改到今天"_s);
            press(u"Alt+E"_s);
        }
        {
            const Answer sure(u"确定要删除全部单据吗？"_s, u"Tab, Return"_s), done(u"停售单据删除成功"_s);
            press(u"Alt+V"_s);
        }
        QCOMPARE(value(u"select string_agg(xiaoph || is_zx || rq, ',') from tmp_pos_mast_hj"_s),
            u"LSA1否"_s + session.today());

        const std::unique_ptr<QWidget> monitor(slipMonitor(session));
        monitor->resize(1170, 600);
        turnTo(*monitor);
        picture(monitor.get(), u"slip-monitor"_s);
    }
};

QTEST_MAIN(SlipTest)
#include "SlipTest.moc"
