#include "client/retail/bill/BillPosting.h"
#include "client/retail/bill/OpenBillNote.h"
#include "client/retail/bill/PayableBill.h"
#include "client/retail/bill/Tenders.h"
#include "client/retail/clinic/ClinicWindow.h"
#include "client/retail/slips/Settlement.h"
#include "client/retail/slips/SlipLists.h"
#include "client/retail/slips/SlipStation.h"
#include "platform/data/Files.h"
#include "platform/widgets/Grid.h"
#include "tests/client/retail/OpenTill.h"

#include <QTableView>

struct Computer
{
    QTemporaryDir folder;
    Database database;
};

// One of several clients of the shop. Its windows are made while it is the last one that was started.
class Client : Computer, public AtTheTill
{
public:
    explicit Client(const TestShop &shop)
        : Computer{ {}, Database(shop.connection()) }
        , AtTheTill(database, folder.path())
    {
    }
};

// A clerk and a doctor price goods, each at a computer of their own, and cashiers take the money.
class SlipTest : public QObject, OpenTill
{
    Q_OBJECT

    std::optional<Client> clerk, doctor, cashier, colleague;
    std::unique_ptr<TLs_pos_huajia> station;
    std::unique_ptr<TFrmClinicDiagnose> clinic;
    std::unique_ptr<TLs_huajia_jiesuan> settlement;

    static void turnTo(QWidget &window)
    {
        window.show();
        window.activateWindow();
        QVERIFY(QTest::qWaitForWindowActive(&window));
        window.setFocus();
    }
    static void handOver()
    {
        const Answer prints(u"零售打印提示"_s, u"Esc"_s), handsOver(u"划价结账"_s);
        press(u"F12"_s);
    }

    void find(const QString &sum) // by the end of the number
    {
        turnTo(*settlement);
        press(u"Ctrl+A"_s);
        type(value(u"select right(xiaoph, 4) from tmp_pos_mast_hj where sshje = %1"_s.arg(sum)));
    }
    static void pay()
    {
        const Answer prints(u"零售打印提示"_s, u"Esc"_s), checkout(u"收款结帐"_s, u"1, Return, Return, Return"_s);
        press(u"Return"_s);
    }
    void payAtAnotherTill(const TillSettings &till)
    {
        Session &session = colleague->session;
        const QString serial = colleague->value(
            u"select lshh_new from SBP_ls_huajia_jiesuan((select lshh from tmp_pos_mast_hj where sshje = 29.6), '%1', 'WWW', '%2')"_s
                .arg(till.tillId, session.user().id));
        PayableBill bill(session.database(), serial);
        Tenders cash(bill.tenders, bill.sum(u"ysje"), bill.sum(u"sshje"));
        cash.choose(cashBook);
        cash.settle();
        BillPosting(session, bill).post(cash);
    }
    QString paid() { return value(u"select string_agg(sshje::text, ' ' order by lshh) from retmast"_s); }

private slots:
    void priced()
    {
        clerk.emplace(shop);
        station = std::make_unique<TLs_pos_huajia>(
            clerk->session, ModuleCall{ .function = u"Ls_pos_huajia813"_s, .caption = {}, .parameter = u"813"_s });
        station->resize(1366, 603);
        turnTo(*station);
        scan(u"01020001"_s);
        {
            const Answer onPrescription(u"此处方药必须凭医师处方购买"_s);
            scan(u"01010001"_s);
        }
        QCOMPARE(station->lines().totals().paid, 16.8 + 12.8);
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
        QCOMPARE(value(u"select sshje from tmp_pos_mast_hj"_s), u"29.6"_s);
        scan(u"01020003"_s); // the next customer
        picture(station.get(), u"slip-station-next"_s);

        const SoldBill slip = lastBill(clerk->session, station->settings(), u"813"_s);
        QCOMPARE(slip.head.first().text(u"xiaoph"), value(u"select xiaoph from tmp_pos_mast_hj"_s));
        QCOMPARE(slip.lines.count(), 2);
        handOver();
    }

    // All goods of a prescription are taken off it again; what follows is still for the same patient.
    void prescribed()
    {
        doctor.emplace(shop);
        clinic = std::make_unique<TFrmClinicDiagnose>(doctor->session, ModuleCall{});
        turnTo(*clinic);
        scan(u"12000001000"_s); // her phone number
        scan(u"01020001"_s);
        {
            const Answer sure(u"确定要删除此单全部商品吗"_s, u"Y"_s);
            press(u"Ctrl+F12"_s);
        }
        scan(u"01020011"_s);
        handOver();
        QCOMPARE(
            value(u"select CardCode || left(chfdjbh, 3) from tmp_pos_mast_hj where sshje = 12"_s), u"6WWW00001CHF"_s);
    }

    // Of two cashiers who open one slip, only the first can be paid for it.
    void paidOnce()
    {
        colleague.emplace(shop);
        const TillSettings other = readTillSettings(colleague->session, {});
        cashier.emplace(shop);
        QVERIFY(other.tillId != readTillSettings(cashier->session, {}).tillId);
        const double before = stock(u"01020001"_s), inTheDrawer = book(u"现金"_s);
        const QString slip = value(u"select xiaoph from tmp_pos_mast_hj where sshje = 29.6"_s);
        cashier->ini.set(u"界面控制"_s, u"零售拦截处方药"_s, u"否"_s);
        settlement = std::make_unique<TLs_huajia_jiesuan>(cashier->session);
        cashier->ini.set(u"界面控制"_s, u"零售拦截处方药"_s, u"是"_s); // counts for the next slip
        settlement->resize(1170, 600);
        turnTo(*settlement);
        find(u"29.6"_s);
        press(u"Return"_s);
        picture(settlement.get(), u"settlement"_s);
        {
            const Answer asks(u"此处方药必须凭医师处方购买"_s), noneYet(u"处方药录入"_s, u"Esc"_s);
            press(u"Return"_s);
        }
        QCOMPARE(value(u"select count(*) from tmp_pos_mast where lshh_hj <> ''"_s), u"0"_s); // the slip stays one
        shop.database().run(
            u"insert into GSP_ChuFang_hz (djbh, is_zx, yshname) values ('CFD1', '否', '李医师'), ('CFD2', '否', '')"_s);
        shop.database().run(
            u"insert into GSP_ChuFang_mx (djbh, dj_sn, spid, shl) "
            "select x.djbh, 1, spid, 1 from spkfk join (values ('CFD1', '01010001'), ('CFD2', '01010002')) "
            "x(djbh, code) on x.code = spbh"_s);
        {
            // The clerk has sold a drug without its prescription, and the first of the list is another patient's.
            const Answer asks(u"此处方药必须凭医师处方购买"_s), another(u"处方单 CFD2 里没有"_s),
                list(u"处方药录入"_s, u"Return, Down, Return"_s), gone(u"已经结算"_s),
                checkout(u"收款结帐"_s, [&, this] {
                    QCOMPARE(value(u"select yshname from tmp_pos_mast where chfdjbh = 'CFD1'"_s), u"李医师"_s);
                    payAtAnotherTill(other);
                    press(u"1, Return, Return, Return"_s);
                    press(u"Esc"_s);
                });
            press(u"Return"_s);
        }
        QCOMPARE(stock(u"01020001"_s), before - 1);
        QCOMPARE(book(u"现金"_s), inTheDrawer + 29.6);
        QCOMPARE(
            lastBill(session, other, u"810"_s).marks(), QStringList{ u"划价单号："_s + slip }); // the customer has it
    }

    // The next customer's number stands there without Enter: his goods are paid, not those found before.
    void anotherNumber()
    {
        find(u"6.8"_s);
        press(u"Return"_s);
        find(u"12"_s);
        press(u"Tab"_s);
        const int asked = cashier->session.database().roundTrips();
        pay();
        QCOMPARE(paid(), u"29.6 12"_s);
        const int trips = cashier->session.database().roundTrips() - asked;
        QVERIFY2(trips <= 13, qPrintable(QString::number(trips))); // the server may be far away
    }

    // The next slip comes from another station, and ends as the one that stands there.
    void endsAlike()
    {
        find(u"6.8"_s);
        press(u"Return"_s);
        shop.database().run(u"insert into tmp_pos_mast_hj (xiaoph, lshh, rq) "
                            "select 'LSZ' || substr(xiaoph, 4), 'X', rq from tmp_pos_mast_hj where sshje = 6.8"_s);
        find(u"6.8"_s);
        press(u"Tab"_s);
        const Answer which(u"找到多个单子"_s);
        press(u"Return"_s);
        shop.database().run(u"delete from tmp_pos_mast_hj where lshh = 'X'"_s);
    }

    // The clerk adds something while the cashier has the slip in front of her.
    void changedMeanwhile()
    {
        find(u"6.8"_s);
        press(u"Return"_s);
        turnTo(*station);
        {
            const Answer sure(u"确定要修改零售划价单"_s, u"O"_s), slips(u"零售划价单提取"_s);
            press(u"F9"_s);
        }
        QTRY_VERIFY(value(u"select count(*) from S_Logs where RunModuleName = '零售划价单修改' "
                          "and UserOperation like 'LS% 共 6.80 元'"_s)
            != u"0"); // the customer may have that paper
        scan(u"01020001"_s);
        {
            const Answer sure(u"放弃修改，清空当前单据"_s, u"Esc"_s); // with nothing lost
            press(u"F12"_s);
        }
        {
            const Answer sure(u"放弃修改，清空当前单据"_s, u"O"_s);
            handOver();
        }
        turnTo(*settlement);
        press(u"Tab"_s);
        pay();
        QCOMPARE(paid(), u"29.6 12 23.6"_s);
        QCOMPARE(value(u"select count(*) from tmp_pos_mast_hj"_s), u"0"_s);
        QCOMPARE(faults(), QString());
    }

    // It is paid while the clerk adds something: what he has there can become a slip of its own.
    void paidMeanwhile()
    {
        turnTo(*station);
        scan(u"01020001"_s);
        handOver();
        {
            const Answer sure(u"确定要修改零售划价单"_s, u"O"_s), slips(u"零售划价单提取"_s);
            press(u"F9"_s);
        }
        find(u"16.8"_s);
        press(u"Return"_s);
        pay();
        turnTo(*station);
        scan(u"01020003"_s);
        {
            const Answer sure(u"放弃修改，清空当前单据"_s, u"O"_s), anew(u"作为新的划价单"_s, u"Y"_s);
            handOver();
        }
        find(u"23.6"_s);
        press(u"Return"_s);
        pay();
        QCOMPARE(value(u"select count(*) from tmp_pos_mast_hj"_s), u"0"_s);
        QCOMPARE(faults(), QString());
    }

    // The goods of the slip that is being changed are taken off, and another customer comes back: it stays as it was.
    void anotherCustomerInstead()
    {
        turnTo(*station);
        scan(u"01020003"_s);
        {
            const Answer remark(u"零售挂账备注"_s);
            press(u"F10"_s);
        }
        scan(u"01020001"_s);
        handOver();
        {
            const Answer sure(u"确定要修改零售划价单"_s, u"O"_s), slips(u"零售划价单提取"_s);
            press(u"F9"_s);
        }
        {
            const Answer sure(u"确定要删除你选择的这条商品吗"_s, u"Y"_s);
            press(u"Ctrl+Del"_s);
        }
        {
            const Answer suspended(u"零售挂账单提取"_s);
            press(u"F10"_s);
        }
        handOver();
        QCOMPARE(value(u"select string_agg(sshje::text, ' ' order by sshje) from tmp_pos_mast_hj"_s), u"6.8 16.8"_s);
        shop.database().run(u"select SBP_ls_huajia_BillDelete(xiaoph) from tmp_pos_mast_hj"_s);
    }

    // The only slip is found without a number, one of several by a click.
    void foundWithoutNumber()
    {
        turnTo(*station);
        scan(u"01020001"_s);
        handOver();
        turnTo(*settlement);
        press(u"Return, Return"_s);
        pay();
        QCOMPARE(value(u"select count(*) from tmp_pos_mast_hj"_s), u"0"_s);
        turnTo(*station);
        for (const QString &code : { u"01020001"_s, u"01020003"_s }) {
            scan(code);
            handOver();
        }
        turnTo(*settlement);
        press(u"Alt+R"_s);
        const auto *const slips = settlement->findChildren<QTableView *>().last();
        const auto *const goods = settlement->findChildren<QTableView *>().first()->model();
        find(u"6.8"_s);
        const auto isShown = [&] { // the slip that will be paid is marked, and these are its goods
            QString line;
            for (int column = 0; column < goods->columnCount(); ++column)
                line += goods->index(0, column).data().toString();
            return slips->currentIndex().row() == 1 && goods->rowCount() == 1 && line.contains(u"01020003"_s);
        };
        {
            const Answer leaves(u"收款结帐"_s, u"Esc"_s);
            press(u"Return"_s);
            QVERIFY(isShown());
            press(u"Return"_s);
        }
        QVERIFY(isShown());
        {
            const Answer ofTheLast(u"没有找到设备"_s); // the slip has no receipt yet
            press(u"Alt+P"_s);
        }
        settlement->setFocus();
        press(u"Ctrl+A, Del"_s);
        for (const int row : { 1, 0 }) {
            click(slips->viewport(), slips->visualRect(slips->model()->index(row, 0)).center());
            pay();
            QCOMPARE(value(u"select sshje from retmast order by lshh desc limit 1"_s), row ? u"6.8"_s : u"16.8"_s);
        }
    }

    // The next customer's goods and slip are scanned while this one tells his name.
    void scannedMeanwhile()
    {
        turnTo(*station);
        for (const QString &code : { u"01020001"_s, u"01020003"_s }) {
            scan(code);
            handOver();
        }
        station->hide(); // as each is a tab, or another computer
        clinic->hide();
        const QString next = value(u"select xiaoph from tmp_pos_mast_hj where sshje = 6.8"_s),
                      credit = value(u"select RowID from tmp_pos_jels where jsfsmch = '欠款' limit 1"_s);
        find(u"16.8"_s);
        press(u"Return"_s);
        {
            const Answer prints(u"零售打印提示"_s, u"Esc"_s), noSlip(u"商品 6999001001434 没有录入"_s),
                checkout(u"收款结帐"_s, [&, this] {
                    const Answer owes(u"欠款"_s, [&, this] {
                        scan(u"6999001001434"_s);
                        scan(next);
                        type(u"李建国"_s);
                        press(u"Return"_s);
                    });
                    press(credit + u", Return"_s);
                    press(u"Return, Return"_s);
                });
            press(u"Return"_s);
            QTest::qWait(50);
        }
        QCOMPARE(value(u"select qianzhrxm || qianzhje from qianzhz order by lshh desc limit 1"_s), u"李建国16.80"_s);
        pay(); // what was scanned
        QCOMPARE(value(u"select count(*) from tmp_pos_mast_hj"_s), u"0"_s);
    }

    // A member has two slips with what she gets for less once a day. The second one costs what it does now.
    void cheapPieceIsUsedUp()
    {
        setUp(u"启用会员限购商品"_s, u"是"_s);
        shop.database().run(u"insert into hyxgspmx (spid, cxksrq, cxjsrq, xgshl, cxjg) "
                            "select spid, '2000-01-01', '2099-12-31', 1, 5 from spkfk where spbh = '01020003'"_s);
        turnTo(*station);
        for (const QString &also : { u"01020001"_s, u"01020002"_s }) {
            press(u"F3"_s);
            scan(u"6WWW00001"_s);
            scan(u"01020003"_s);
            scan(also);
            handOver();
        }
        find(u"21.8"_s);
        press(u"Return"_s);
        pay();
        find(u"23.9"_s);
        press(u"Return"_s);
        const Answer dearer(u"本单原为 23.90 元，现为 25.40 元"_s);
        pay();
        QCOMPARE(value(u"select sshje from retmast order by lshh desc limit 1"_s), u"25.4"_s);
        QCOMPARE(value(u"select count(*) from tmp_pos_mast_hj"_s), u"0"_s);
        QCOMPARE(faults(), QString());
    }

    // She has lost her card on the way to the cashier. The slip is paid all the same, and nobody gets the points.
    void cardBlockedMeanwhile()
    {
        turnTo(*station);
        press(u"F3"_s);
        scan(u"6WWW00001"_s);
        scan(u"01020011"_s);
        handOver();
        shop.database().run(u"update Base_Info_Card set IsNo_blocked = '是' where CardCode = '6WWW00001'"_s);
        find(u"12"_s);
        press(u"Return"_s);
        {
            const Answer lost(u"会员卡 6WWW00001 已停用或挂失"_s), changed(u"本单原为 12.00 元，现为 12.60 元"_s);
            pay();
        }
        QCOMPARE(value(u"select CardCode || cardid || sshje from retmast order by lshh desc limit 1"_s), u"12.6"_s);
        shop.database().run(u"update Base_Info_Card set IsNo_blocked = '否' where CardCode = '6WWW00001'"_s);
    }

    // Handed over yesterday, taken up again and paid today: an offer that has ended counts no more.
    void pricedYesterday()
    {
        setUp(u"启用商品促销"_s, u"是"_s);
        shop.database().run(u"insert into cuxfamx (cxfabh, plh, youxj, cxksrq, cxkssj, cxjsrq, cxjssj, spid, cxjg) "
                            "select 'CX1', 1, 1, '2000-01-01', '00:00:00', '2099-12-31', '23:59:59', spid, 5 "
                            "from spkfk where spbh = '01020003'"_s);
        turnTo(*station);
        scan(u"01020003"_s);
        handOver();
        shop.database().run(u"update cuxfamx set cxjsrq = '2000-01-01'"_s);
        find(u"5"_s);
        shop.database().run(u"update pos_mast_hj set rq = to_char(current_date - 1, 'yyyy-mm-dd')"_s);
        press(u"Return"_s);
        const Answer dearer(u"本单原为 5.00 元，现为 6.80 元"_s);
        pay();
        QCOMPARE(number(u"select sshje from retmast order by lshh desc limit 1"_s), 6.8);
        shop.database().run(u"delete from cuxfamx"_s);
    }

    // The customer may have it in his bag.
    void giftIsOver()
    {
        setUp(u"启用商品促销"_s, u"是"_s);
        shop.database().run(u"insert into cuxfamx (cxfabh, plh, spid, youxj, cxjg, cxshl, zengpshl) "
                            "select 'CX1', 1, spid, 3, 11, 2, 1 from spkfk where spbh = '01040007'"_s);
        turnTo(*station);
        scan(u"01040007"_s);
        scan(u"01040007"_s);
        handOver();
        find(u"22"_s);
        press(u"Return"_s);
        shop.database().run(u"delete from cuxfamx"_s);
        const Answer gone(u"不再包括："_s);
        pay();
        QCOMPARE(number(u"select sum(shl) from retmxls where lshh = (select max(lshh) from retmast)"_s), 2);
    }

    // What a till refuses isn't sold there because the station has put it aside.
    void onPrescription()
    {
        const QString rule = u"此处方药必须凭医师处方购买"_s;
        turnTo(*station);
        {
            const Answer warns(rule);
            scan(u"01010001"_s);
        }
        {
            const Answer remark(u"零售挂账备注"_s);
            press(u"F10"_s);
        }
        open();
        {
            const Answer suspended(u"零售挂账单提取"_s), refused(rule);
            press(u"F10"_s);
            QTest::qWait(20);
        }
        QCOMPARE(till->lines().totals().count, 0);
        till.reset();
    }

    // The customer doesn't hear of it at the cashier's first.
    void noMoreThanPrescribed()
    {
        shop.database().run(u"insert into GSP_ChuFang_hz (djbh, rq) values ('CFD3', '2098-12-31')"_s);
        shop.database().run(u"insert into GSP_ChuFang_mx (djbh, dj_sn, spid, shl, hshj) "
                            "select 'CFD3', 1, spid, 2, lshj from spkfk where spbh = '01010001'"_s);
        turnTo(*station);
        {
            const Answer list(u"处方药录入"_s, u"Return"_s);
            press(u"Ctrl+L"_s);
            QTest::qWait(20);
        }
        QCOMPARE(station->lines().totals().quantity, 2.0);
        press(u"Up, 3, Return"_s);
        {
            const Answer tooMany(u"处方单 CFD3 里没有这么多"_s);
            press(u"F12"_s);
        }
        const Answer sure(u"确定要删除此单全部商品吗"_s, u"Y"_s);
        press(u"Ctrl+F12"_s);
    }

    // One box says all that there is to say about a line.
    void warnedAndRefused()
    {
        turnTo(*station);
        scan(u"01020001"_s);
        {
            const Answer copies(u"填写购买份数"_s, u"3, Return"_s);
            press(u"Ctrl+F5"_s);
        }
        {
            const Answer both(u"01010001 阿莫西林胶囊\n\n购买数量填写有误"_s);
            scan(u"01010001"_s);
        }
        const Answer sure(u"确定要删除此单全部商品吗"_s, u"Y"_s);
        press(u"Ctrl+F12"_s);
    }

    // A slip of yesterday can't be paid until somebody takes it up again; the stopped ones go all at once.
    void stoppedSlips()
    {
        for (const QString &slip : { u"LSA1"_s, u"LSA2"_s })
            shop.database().run(u"insert into tmp_pos_mast_hj (xiaoph, lshh, rq) values (:slip, :slip, '2020-01-01')"_s,
                { { u"slip"_s, slip } });
        TLs_huajia_jiesuan cashier(session);
        turnTo(cashier);
        type(u"LSA2"_s);
        {
            const Answer how(u"恢复划价单"_s);
            press(u"Return"_s);
        }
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

    // What is still in its box counts, for the clerk and for the doctor.
    void typedWithoutEnter()
    {
        Answer hers(u"还是开给这位病人吗"_s); // in the clinic
        for (QWidget *const screen : { static_cast<QWidget *>(station.get()), static_cast<QWidget *>(clinic.get()) }) {
            turnTo(*screen);
            scan(u"01020011"_s);
            press(u"Up"_s);
            type(u"7"_s);
            handOver();
        }
        QCOMPARE(value(u"select count(*) from tmp_pos_mxls_hj where shl = 7"_s), u"2"_s);
    }

    // What the clerk has taken back stands on the slip; the rest costs what it does now.
    void besideWhatCameBack()
    {
        clerk->mayAlso(u"20003"_s, u"Ls_pos_huajia813"_s);
        turnTo(*station);
        scan(u"01080001"_s);
        type(u"01040011"_s);
        press(u"Tab"_s);
        type(u"-1"_s);
        press(u"Return, Return"_s);
        QCOMPARE(station->lines().totals().paid, 13.8 - 8.6);
        handOver();
        find(u"5.2"_s);
        press(u"Return"_s);
        shop.database().run(u"update S_PermissionList_gnbh_CaoZuo set CaoZuoID = 'taken' where CaoZuoID = '20003'"_s);
        shop.database().run(u"update spkfk set lshj = 9 where spbh = '01040011'"_s); // more than she has allowed
        {
            const Answer lacks(u"你没有退货权限"_s), leaves(u"高级口令认证"_s, u"Esc"_s), no(u"口令验证失败"_s);
            press(u"Return"_s);
        }
        QCOMPARE(
            value(
                u"select count(*) from tmp_pos_mast join tmp_pos_mast_hj s on s.lshh = lshh_hj where s.sshje = 5.2"_s),
            u"0"_s);
        shop.database().run(u"update spkfk set lshj = 8.6 where spbh = '01040011'"_s);
        shop.database().run(u"update spkfk set lshj = 20 where spbh = '01080001'"_s);
        const Answer dearer(u"本单原为 5.20 元，现为 11.40 元"_s);
        pay();
        QCOMPARE(value(u"select sshje from retmast order by lshh desc limit 1"_s), u"11.4"_s);
    }

    // The cashier is asked for them, and scans them once, though the customer goes back for his purse.
    void traceCodes()
    {
        setUp(u"启用码上放心"_s, u"是"_s);
        shop.database().run(
            u"update spkfk set msfx_IsNo_HintTraceCode = '是', msfx_ProductCode = '8112233' where spbh = '01020005'"_s);
        turnTo(*station);
        scan(u"01020005"_s);
        const QString sum = QString::number(station->lines().totals().paid);
        handOver();
        find(sum);
        press(u"Return"_s);
        {
            const Answer missing(u"补录追溯码提示框"_s), checkout(u"收款结帐"_s, u"Esc"_s);
            const Answer codes(u"扫码核验数量"_s, [this] {
                scan(u"81122330000000000001"_s);
                press(u"Return"_s);
            });
            press(u"Return"_s);
        }
        shop.database().run(u"update spkfk set gsp_yshshx = '含麻黄碱类' where spbh = '01020005'"_s);
        {
            const Answer buyer(u"检查身份证号"_s, u"Esc"_s);
            press(u"Return"_s);
        }
        QCOMPARE(
            value(u"select count(*) from tmp_pos_mast join tmp_pos_mast_hj s on s.lshh = lshh_hj where s.sshje = "_s
                + sum),
            u"0"_s); // its prescription would be free again
        shop.database().run(u"update spkfk set gsp_yshshx = '' where spbh = '01020005'"_s);
        pay();
        QCOMPARE(value(u"select m.msfx_TraceCode || l.msfx_TraceCode from retmast m join retmxls l using (lshh) "
                       "order by lshh desc limit 1"_s),
            u",81122330000000000001,81122330000000000001"_s);
        setUp(u"启用码上放心"_s, u"否"_s);
    }

    // After a power cut the clerk hears of the last slip while it still has to be paid.
    void interrupted()
    {
        const TillSettings settings = readTillSettings(session, slipProfile);
        const auto said = [&, this](const QString &last) {
            overwriteFile(settings.folder + u'/' + settings.ownFile(OpenBillNote::file),
                value(u"select max(lshh) from "_s + last).toUtf8());
            return OpenBillNote(settings).whatBecameOfIt(session);
        };
        QVERIFY(said(u"tmp_pos_mast_hj"_s).contains(u"请到收款台结算"));
        QCOMPARE(said(u"Retail_Mast_huajia where lshh not in (select lshh from tmp_pos_mast_hj)"_s), QString());
        shop.database().run( // he was changing one
            u"with bill as (insert into tmp_pos_mast (lshh, xiaoph_old) select 'X', max(xiaoph) from tmp_pos_mast_hj) "
            "insert into tmp_pos_mxls (lshh, spid) values ('X', 'X')"_s);
        QVERIFY(said(u"tmp_pos_mxls"_s).contains(u"请重新提取"));
    }
};

QTEST_MAIN(SlipTest)
#include "SlipTest.moc"
