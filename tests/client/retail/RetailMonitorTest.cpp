#include "client/retail/monitor/RetailMonitor.h"
#include "client/cards/CardMoney.h"
#include "client/query/QueryWindow.h"
#include "client/retail/monitor/CreditSales.h"
#include "client/retail/monitor/DailyClosing.h"
#include "client/retail/refunds/Refunds.h"
#include "client/shell/BookingNote.h"
#include "client/shell/text/ReceiptTemplates.h"
#include "platform/data/CodePage.h"
#include "platform/data/Rounding.h"
#include "platform/widgets/Grid.h"
#include "tests/client/retail/OpenTill.h"

// What the manager sees of a till, and the cashier's receipt at the end of her shift.
class RetailMonitorTest : public QObject, OpenTill
{
    Q_OBJECT

private:
    static void close(TLs_riqing_Frm &closing)
    {
        closing.show();
        QVERIFY(QTest::qWaitForWindowActive(&closing));
        const Answer sure(u"开始数据结帐"_s, u"Tab, Return"_s);
        press(u"Return"_s);
    }
    static void read(QueryWindow &window)
    {
        window.run();
        QTRY_VERIFY(!window.isBusy());
    }
    static double sum(const Dataset &rows, const QString &column, const QString &way = {})
    {
        double sum = 0;
        for (int row = 0; row < rows.count(); ++row)
            if (way.isEmpty() || rows.textAt(row, u"jsfsmch") == way)
                sum += rows.valueAt(row, column).toDouble();
        return rounded(sum);
    }
    template <class Window> static void show(Window &window)
    {
        window.resize(1170, 600);
        window.show();
        window.activateWindow();
        QVERIFY(QTest::qWaitForWindowActive(&window));
        window.setFocus();
        QTest::qWait(0);
    }
    // The last sale; she changes her mind, or gives the money back.
    void takeBack(bool isPaid)
    {
        till->hide();
        TFrmLs_pos_refund refunds(session);
        show(refunds);
        type(value(u"select right(xiaoph, 4) from sold_bills where djlx = '810' order by lshh desc limit 1"_s));
        press(u"Return"_s);
        {
            const Answer lines(u"零售退货选择"_s, u"Space, Return"_s);
            press(u"Return"_s);
        }
        press(u"F2"_s);
        type(u"1"_s);
        press(u"Return"_s);
        const Answer checkout(u"收款结帐"_s, isPaid ? u"1, Return, Return, Return"_s : u"Escape"_s);
        press(u"Alt+R"_s);
    }

private slots:
    void initTestCase() { mayReturn(); }

    void takingsAndTheirReceipt()
    {
        const QString printer = folder.filePath(u"printer"_s);
        User user = session.user();
        user.name = u"乌兰图雅花"_s;
        session.setUser(user);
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
        shop.database().run(u"insert into retjels (lshh, RowID, jsfsid) " // none of it
                            "select lshh, 99, (select min(jsfsid) from zhbuzl where kind <> 'cash') from retmast"_s);
        monitor.commands().action(u"query")->trigger();
        QTRY_COMPARE(monitor.rows(2).count(), 2);
        QCOMPARE(monitor.rows(1).count(), 1);
        QCOMPARE(monitor.rows(0).text(u"shky"), session.user().name);
        QCOMPARE(monitor.rows(0).number(u"sshje"), 6.8 + 12.6);
        QCOMPARE(monitor.rows(1).text(u"jsfsmch"), u"现金"_s);
        picture(&monitor, u"monitor"_s);
        user.id = u"admin"_s; // a cashier never sees what goods have cost
        session.setUser(user);
        for (const bool isShown : { false, true }) {
            session.ini().set(u"界面控制"_s, u"收款台监控是否显示毛利"_s, isShown ? u"是"_s : u"否"_s);
            QueryWindow another(session, retailMonitor(session));
            QTRY_VERIFY(!another.isBusy());
            QStringList shown;
            for (const GridColumn &column : another.grid(2).columns())
                if (column.visible)
                    shown += column.field;
            QCOMPARE(shown.contains(u"ml"), isShown);
            QCOMPARE(shown.contains(u"chbje"), isShown);
        }

        setUp(u"打印机"_s, u"端口"_s, folder.filePath(u"unplugged/printer"_s));
        {
            const Answer begins(u"开始打印收款对账单"_s), fails(u"unplugged"_s);
            monitor.commands().action(u"print")->trigger();
            QTest::qWait(20);
        }
        setUp(u"打印机"_s, u"端口"_s, printer);
        shop.database().run( // sold years before anybody reconciled
            u"update retmast set (rq, taking) = ('2020-01-02', 0) where lshh = (select min(lshh) from retmast)"_s);
        for (const auto &[run, taken] : { std::pair(u"1"_s, u"19.40"_s), { u"2"_s, u" 6.80"_s } }) {
            {
                const Answer begins(u"开始打印收款对账单"_s);
                monitor.commands().action(u"print")->trigger();
            }
            const QString receipt = fromCodePage(readFile(printer).value());
            QVERIFY2(receipt.contains(u"单号："_s + run) && receipt.contains(session.today() + u"\r\n乌兰图雅花 现金"_s)
                    && receipt.contains(taken) && receipt.contains(session.branch().company)
                    && receipt.contains(u"收款台："_s + till->settings().tillId) && receipt.contains(u"\r\n合计"),
                qPrintable(receipt));
            for (const QFileInfo &file :
                QDir(folder.filePath(u"pharmacy/pos_set/duizhangdan"_s)).entryInfoList({ u"*头.txt"_s, u"*尾.txt"_s }))
                QVERIFY2(isUntouched(readFile(file.filePath()).value(), {}), qPrintable(file.fileName()));
            {
                const Answer needless(u"重新打印上一张"_s, u"Esc"_s);
                monitor.commands().action(u"print")->trigger();
            }
            QCOMPARE(value(u"select max(xlh) from ls_pos_jkdysj"_s), run);
            {
                const Answer again(u"重新打印上一张"_s, u"Y"_s); // it was torn
                monitor.commands().action(u"print")->trigger();
            }
            QCOMPARE(fromCodePage(readFile(printer).value()), receipt);
            shop.database().run(u"update ls_pos_jkdysj set end_rq = '2098-01-01'"_s); // the server's clock was ahead
            till->activateWindow();
            QVERIFY(QTest::qWaitForWindowActive(till.get()));
            till->setFocus();
            scan(u"01020003"_s); // while the monitor stays open
            payCash();
        }
    }

    // Where bills wait for the evening: the closing takes their goods out of the stock, and what is sold meanwhile
    // waits for the next one.
    void closedInTheEvening()
    {
        const QString code = u"01020003"_s;
        AtTheTill::setUp(u"零售收款后直接减库存"_s, u"否"_s);
        open();
        const double cash = book(u"现金"_s), boxes = stock(code);
        for (int bill = 0; bill < 3; ++bill) {
            scan(code);
            payCash();
        }
        QCOMPARE(book(u"现金"_s), cash + 3 * 6.8);
        QCOMPARE(stock(code), boxes);

        scan(code); // a customer is at the till
        TLs_riqing_Frm closing(session);
        {
            Database other(shop.connection()); // somebody else is at it
            other.transaction([&] {
                other.run(u"select SBP_ls_rq('*', '')"_s);
                const Answer wait(u"请等它完成"_s);
                close(closing);
            });
        }
        close(closing);
        picture(&closing, u"closing"_s);
        QCOMPARE(stock(code), boxes - 3);
        QCOMPARE(value(u"select count(*) from pos_mast"_s), u"0"_s);
        closing.close();
        till->activateWindow();
        QVERIFY(QTest::qWaitForWindowActive(till.get()));
        payCash();
        QCOMPARE(value(u"select count(*) from pos_mast"_s), u"1"_s);
        close(closing);
        QCOMPARE(stock(code), boxes - 4);
        QCOMPARE(faults(), QString());
    }

    // Who has bought it is waiting for the evening; the shelf knows already. It comes back and is sold again.
    void lastPiece()
    {
        const QString code = u"03030003"_s;
        AtTheTill::setUp(u"零售收款后直接减库存"_s, u"否"_s);
        open();
        QCOMPARE(stock(code), 1.0);
        scan(code);
        payCash();
        {
            const Answer none(u"库存不足"_s);
            scan(code);
        }
        till->lines().removeAll();
        takeBack(true);
        show(*till);
        scan(code);
        payCash();
        TLs_riqing_Frm closing(session);
        close(closing);
        QCOMPARE(stock(code), 0.0);
        QCOMPARE(faults(), QString());
    }

    // What a closing has done stays when it breaks off, and the next one goes on from there.
    void closedInPortions()
    {
        const QString code = u"01020003"_s;
        AtTheTill::setUp(u"零售收款后直接减库存"_s, u"否"_s);
        open();
        const double boxes = stock(code);
        const int sold = 12;
        for (int bill = 0; bill < sold; ++bill) {
            scan(code);
            payCash();
        }
        shop.database().runScript(R"(
            create function break_off() returns trigger language plpgsql as
                $$ begin perform refuse(6, '停电'); end $$;
            create trigger break_off before insert on retmast for each row
                when (new.lshh = ')"
            + value(u"select max(lshh) from pos_mast"_s).toUtf8() + "') execute function break_off()");
        TLs_riqing_Frm closing(session);
        {
            const Answer broken(u"停电"_s);
            close(closing);
        }
        const int left = int(number(u"select count(*) from pos_mast"_s));
        QVERIFY2(left > 0 && left < sold, qPrintable(QString::number(left)));
        QCOMPARE(faults(), QString());
        shop.database().runScript("drop trigger break_off on retmast");
        close(closing);
        QCOMPARE(stock(code), boxes - sold);
        QCOMPARE(faults(), QString());
        QCOMPARE(
            value(u"select UserOperation from S_Logs where RunModuleName = '零售日清' order by RowID desc limit 1"_s),
            u"零售日清：%1 张小票"_s.arg(left));
    }

    // Whoever presses second is told, and nothing is booked twice.
    void creditPaidOnce()
    {
        shop.database().run(u"insert into qianzhz (lshh, qianzhrxm, qianzhje, rq) "
                            "values ('Q0', '王芳', 0, '2026-01-01'), ('Q1', '李建国', 6.8, '2026-01-02')"_s);
        shop.database().run(u"insert into qianzhmx (lshh, plh, spmch) values ('Q1', 1, '对乙酰氨基酚片')"_s);
        const double owed = book(u"欠款"_s);
        QueryWindow here(session, creditSales()), there(session, creditSales());
        for (QueryWindow *const window : { &here, &there }) {
            window->resize(1170, 600);
            window->show();
            QVERIFY(QTest::qWaitForWindowActive(window));
            QTRY_VERIFY(!window->isBusy());
        }
        const QString sure = u"你确定:李建国6.8"_s;
        {
            const Answer yes(sure, u"Tab, Return"_s), done(u"李建国清帐完成"_s);
            there.commands().action(u"clear")->trigger();
        }
        QTRY_VERIFY(!there.isBusy());
        picture(&there, u"credits"_s);
        QCOMPARE(there.rows(1).count(), 0);
        QCOMPARE(there.rows(2).text(u"qianzhrxm"), u"李建国"_s); // who gets the receipt
        QCOMPARE(there.rows(2).number(u"qianzhje"), 6.8);
        QCOMPARE(there.rows(2).text(u"rq"), session.today()); // when it was paid
        {
            const Answer receipt(u"欠账还款收据"_s, [] {
                picture(QApplication::activeModalWidget(), u"debt-receipt"_s);
                press(u"Esc"_s);
            });
            there.commands().action(u"receipt")->trigger();
        }
        {
            const Answer yes(sure, u"Tab, Return"_s), late(u"没有重复清帐"_s);
            here.commands().action(u"clear")->trigger();
            QTest::qWait(0);
        }
        QCOMPARE(whatBecameOfBooking(session), QString()); // both were answered
        QCOMPARE(book(u"欠款"_s), owed - 6.8);
    }

    void drawer_data()
    {
        QTest::addColumn<QString>("postsAtOnce");
        QTest::addColumn<QString>("atTill");
        QTest::newRow("stock follows at once") << u"是"_s << u"LSB"_s;
        QTest::newRow("stock follows in the evening") << u"否"_s << u"LSC"_s;
    }

    // Sales, a top-up, a debt that is paid and a refund: what monitor and shift say is what the drawer holds, before
    // the daily close, after it, and until the day is over.
    void drawer()
    {
        QFETCH(QString, postsAtOnce);
        QFETCH(QString, atTill);
        setUp(u"系统控制"_s, u"款台标识"_s, atTill);
        AtTheTill::setUp(u"零售收款后直接减库存"_s, postsAtOnce);
        setUp(u"业务控制"_s, u"打印小票"_s, u"否"_s);
        const double before = book(u"现金"_s);
        QueryWindow monitor(session, retailMonitor(session));
        QTRY_VERIFY(!monitor.isBusy());
        const double early = sum(monitor.rows(0), u"sshje"_s), earlyCash = sum(monitor.rows(1), u"sshje"_s, u"现金"_s);
        const auto compare = [&](double taken) {
            read(monitor);
            QCOMPARE(rounded(book(u"现金"_s) - before), taken);
            QCOMPARE(rounded(sum(monitor.rows(1), u"sshje"_s, u"现金"_s) - earlyCash), taken);
        };
        open();
        scan(u"01020003"_s);
        payCash(u"10"_s);
        scan(u"01020011"_s);
        {
            const Answer debtor(u"欠款"_s, [] {
                type(u"李建国"_s);
                press(u"Return"_s);
            });
            const Answer checkout(u"收款结帐"_s, [this] {
                press(value(u"select RowID from tmp_pos_jels where jsfsmch = '欠款' limit 1"_s) + u", Return"_s);
                press(u"Return, Return"_s);
            });
            press(u"F12"_s);
        }
        compare(6.8);
        {
            const std::unique_ptr<QWidget> card(topUp(session));
            show(*card);
            scan(u"7WWW00003"_s);
            scan(u"100"_s);
            press(u"Return"_s); // no gift
            const Answer next(u"储值卡充值管理"_s, u"Esc"_s);
            press(u"Return"_s);
        }
        compare(106.8);
        {
            QueryWindow debts(session, creditSales());
            show(debts);
            QTRY_VERIFY(!debts.isBusy());
            const Answer yes(u"你确定:李建国12.6"_s, u"Tab, Return"_s), done(u"李建国清帐完成"_s);
            debts.commands().action(u"clear")->trigger();
        }
        compare(119.4);
        till->activateWindow();
        QVERIFY(QTest::qWaitForWindowActive(till.get()));
        scan(u"01020003"_s);
        payCash();
        takeBack(false);
        compare(126.2);
        takeBack(true);
        compare(119.4);
        picture(&monitor, u"drawer"_s);

        show(*till);
        {
            const Answer leaving(u"系统退出提示"_s, u"Shift+Tab, Shift+Tab, Return"_s);
            QVERIFY(till->close());
        }
        const double all = rounded(sum(monitor.rows(0), u"sshje"_s) - early);
        QCOMPARE(all, 119.4); // a debt that was paid the same day counts once
        QCOMPARE(number(u"select sshje from retskyls where substr(djbh, 4, 3) = '%1'"_s.arg(atTill)), all);
        TLs_riqing_Frm closing(session);
        close(closing);
        compare(119.4);
        QCOMPARE(faults(), QString());
        const Tomorrow tomorrow;
        read(monitor);
        QCOMPARE(monitor.rows(0).count(), 0);
    }
};

QTEST_MAIN(RetailMonitorTest)
#include "RetailMonitorTest.moc"
