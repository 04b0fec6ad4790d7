#include "client/retail/bill/BillPosting.h"
#include "client/retail/bill/PayableBill.h"
#include "client/retail/bill/Tenders.h"
#include "client/retail/slips/SlipStation.h"
#include "tests/client/retail/OpenTill.h"

// A clerk prices goods, a cashier takes the money, and some of it comes back: three bills, each opened by another
// window.
class SlipTest : public QObject, OpenTill
{
    Q_OBJECT

    std::unique_ptr<TLs_pos_huajia> station;

    // What the windows that take slips and refunds do once they have their bill.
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

    void paidAtTheTill()
    {
        const double before = stock(u"01020001"_s), inTheDrawer = book(u"现金"_s);
        const SoldBill sale = payCash(value(
            u"select lshh_new from SBP_ls_huajia_jiesuan((select lshh from tmp_pos_mast_hj), 'LSA', 'WWW', '%1')"_s.arg(
                session.user().id)));
        QCOMPARE(sale.head.first().number(u"sshje"), 28.6);
        QCOMPARE(stock(u"01020001"_s), before - 1);
        QCOMPARE(book(u"现金"_s), inTheDrawer + 28.6);
        QCOMPARE(value(u"select count(*) from tmp_pos_mast_hj"_s), u"0"_s);
    }

    void givenBack()
    {
        const double before = stock(u"01020001"_s);
        const QString slip = value(u"select xiaoph from retmast"_s);
        shop.database().run(
            u"insert into temp_posRefundmxls select * from SBP_ls_pos_RefundSelect(:day, '小票号', :slip, 'WWW') where spbh = '01020001'"_s,
            { { u"day"_s, session.today() }, { u"slip"_s, slip } });
        shop.database().run(u"update temp_posRefundmxls set clientid = 'here'"_s);
        const SoldBill refund = payCash(
            value(u"select lshh_new from SBP_ls_pos_RefundTally('here', '%1', 'LSA', '%2', '早班', 'WWW')"_s.arg(
                slip, session.user().id)));
        QCOMPARE(refund.head.first().number(u"sshje"), -16.8);
        QCOMPARE(stock(u"01020001"_s), before + 1);
        QCOMPARE(faults(), QString());
    }
};

QTEST_MAIN(SlipTest)
#include "SlipTest.moc"
