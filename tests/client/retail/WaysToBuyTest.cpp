#include "client/retail/clinic/ClinicWindow.h"
#include "client/retail/screen/BillCommands.h"
#include "client/retail/slips/Settlement.h"
#include "client/retail/slips/SlipStation.h"
#include "client/shell/BillBackups.h"
#include "tests/client/retail/OpenTill.h"

// Whatever way goods take onto a bill, the same is asked of them before it is paid. What the shop has changed while
// they waited counts, too.
class WaysToBuyTest : public QObject, OpenTill
{
    Q_OBJECT

    const QString article = u"01020001"_s;
    QStringList said; // by all boxes

    // Whatever is asked: the customer has all but a prescription.
    void answer()
    {
        const QWidget *const box = QApplication::activeModalWidget();
        const QString text = box->accessibleDescription().isEmpty() ? box->windowTitle() : box->accessibleDescription();
        said += text;
        if (text == u"收款结帐")
            press(u"1, Return, Return, Return"_s);
        else if (text == u"补录追溯码提示框")
            press(u"Tab, Return"_s);
        else if (text.startsWith(u"确定要修改零售划价单"))
            press(u"O"_s);
        else if (text == u"检查身份证号")
            for (const QString &typed : { u"110101199001011237"_s, u"王秀英"_s, u"13800000000"_s, QString() })
                scan(typed);
        else
            press(text == u"处方药录入" ? u"Esc"_s : u"Return"_s);
        if (!QTest::qWaitFor([&] { return box != QApplication::activeModalWidget(); }, 600)) // it has refused
            press(u"Esc"_s);
    }

    static void turnTo(QWidget &window)
    {
        window.show();
        window.activateWindow();
        QVERIFY(QTest::qWaitForWindowActive(&window));
        window.setFocus();
        QTest::qWait(20);
    }
    static void run(const QString &keys)
    {
        press(keys);
        QTest::qWait(20);
    }
    void takeAndEnd(QWidget &window)
    {
        turnTo(window);
        scan(article);
        run(u"F12"_s);
    }
    void priceSlip()
    {
        TLs_pos_huajia station(
            session, ModuleCall{ .function = u"Ls_pos_huajia813"_s, .caption = {}, .parameter = {} });
        takeAndEnd(station);
    }
    void prescribe()
    {
        TFrmClinicDiagnose clinic(session, ModuleCall{});
        turnTo(clinic);
        scan(u"12000001000"_s);
        takeAndEnd(clinic);
    }
    void payAtTill()
    {
        turnTo(*till);
        run(u"F12"_s);
    }
    void paySlip()
    {
        TLs_huajia_jiesuan settlement(session);
        turnTo(settlement);
        type(value(u"select right(max(xiaoph), 4) from tmp_pos_mast_hj"_s));
        run(u"Return, Return"_s);
    }

private slots:
    void initTestCase()
    {
        setUp(u"业务控制"_s, u"打印小票"_s, u"否"_s);
        for (const QString &name : { u"启用商品促销"_s, u"启用码上放心"_s })
            setUp(name, u"是"_s);
        shop.database().run(
            u"insert into cuxfahz (cxfabh, cxfamch, youxj, rq) values ('KB1', '套装', 4, '2026-12-01')"_s);
        shop.database().run(
            u"insert into cuxfamx (cxfabh, plh, spid, spbh, spmch, youxj, cxjg, cxshl, lshj) "
            "select 'KB1', 1, spid, spbh, spmch, 4, lshj, 1, lshj from spkfk where spbh = '%1'"_s.arg(article));
        open();
    }

    void sameIsAsked_data()
    {
        struct Way
        {
            QString name;
            std::function<void()> before, then; // the shop changes something in between
        };
        using Work = std::function<void()>;
        QTest::addColumn<Work>("before");
        QTest::addColumn<Work>("then");
        const auto pay = [this] { payAtTill(); };
        const auto nothing = [] {};
        for (const Way &way : { Way{ u"scanned"_s, nothing, [=, this] { scan(article), pay(); } },
                 Way{ u"put aside"_s, [this] { scan(article), run(u"F10"_s); }, [=] { run(u"F10"_s), pay(); } },
                 Way{ u"bought before"_s, [=, this] { scan(article), pay(), finishBackups(); },
                     [=, this] { addPastBill(*till), pay(); } },
                 Way{ u"in a bundle"_s, nothing, [=] { run(u"Ctrl+K"_s), pay(); } },
                 Way{ u"priced by a clerk"_s, [this] { priceSlip(); }, [this] { paySlip(); } },
                 Way{ u"and changed at the till"_s, [this] { priceSlip(); }, [=] { run(u"F9"_s), pay(); } },
                 Way{ u"priced by a doctor"_s, [this] { prescribe(); }, [this] { paySlip(); } } })
            QTest::addRow("%s", qPrintable(way.name)) << Work(way.before) << Work(way.then);
    }
    void sameIsAsked()
    {
        QFETCH(std::function<void()>, before);
        QFETCH(std::function<void()>, then);
        struct Rule
        {
            QString table, changes, usual;
            QStringList told;
            bool isPaid = false;
        };
        const QString goods = u"spkfk"_s, batches = u"Store_pihao_pici"_s;
        Answer all(QString(), [this] { answer(); });
        all.isForAll = true;
        for (const Rule &rule : { Rule{ goods, u"msfx_IsNo_HintTraceCode = '是', gsp_yshshx = '含麻黄碱类'"_s,
                                      u"msfx_IsNo_HintTraceCode = '否', gsp_yshshx = ''"_s,
                                      { u"补录追溯码提示框"_s, u"检查身份证号"_s }, true },
                 Rule{ goods, u"isno_pchfxs = '是'"_s, u"isno_pchfxs = '否'"_s, { u"必须凭医师处方购买"_s } },
                 Rule{ goods, u"MaxSaleVolume = 0.5"_s, u"MaxSaleVolume = 0"_s, { u"最"_s } },
                 Rule{ goods, u"beactive = '否'"_s, u"beactive = '是'"_s, {} },
                 Rule{ batches, u"sxrq = '2020-01-01'"_s, u"sxrq = '2098-01-01'"_s, { u"已过"_s } },
                 Rule{ batches, u"dangqzht = '召回'"_s, u"dangqzht = '合格'"_s, { u"召回"_s } } }) {
            const auto change = [&](const QString &changes) {
                shop.database().run(u"update %1 set %2 where spid = (select spid from spkfk where spbh = '%3')"_s.arg(
                    rule.table, changes, article));
            };
            turnTo(*till);
            before();
            const double sold = number(u"select count(*) from retmast"_s);
            said.clear();
            change(rule.changes);
            then();
            change(rule.usual);
            const bool isPaid = number(u"select count(*) from retmast"_s) > sold;
            const QString context = rule.changes + u": "_s + said.join(u" / "_s);
            for (const QString &told : rule.told)
                QVERIFY2(!said.filter(told).isEmpty(), qPrintable(context));
            QVERIFY2(isPaid == rule.isPaid, qPrintable(context));
            if (isPaid)
                QCOMPARE(value(u"select idcard from retmast order by lshh desc limit 1"_s), u"110101199001011237"_s);
            till->giveUpGoods();
            for (const QString &table : { u"tmp_pos_mast_hj"_s, u"tmp_pos_mxls_hj"_s })
                shop.database().run(u"delete from "_s + table);
        }
    }
};

QTEST_MAIN(WaysToBuyTest)
#include "WaysToBuyTest.moc"
