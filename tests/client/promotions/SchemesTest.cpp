#include "client/chooser/HeadsAndLines.h"
#include "client/promotions/Promotions.h"
#include "client/promotions/kinds/PromotionKind.h"
#include "client/worksheet/SheetPages.h"
#include "client/worksheet/SideList.h"
#include "client/worksheet/WorkSheet.h"
#include "tests/client/retail/OpenTill.h"

#include <QLineEdit>

// A manager makes promotions, and the next scan at the till uses them.
class SchemesTest : public QObject, OpenTill
{
    Q_OBJECT

private:
    Database desk{ shop.connection() }; // the manager sits elsewhere
    Session office{ desk, ini };

    std::unique_ptr<QWidget> open(const QString &module)
    {
        till->hide();
        Modules modules;
        registerPromotions(modules);
        std::unique_ptr<QWidget> window(modules.find(module)->make(office, {}));
        window->resize(1170, 600);
        window->show();
        [&] { QVERIFY(QTest::qWaitForWindowActive(window.get())); }();
        return window;
    }

    WorkSheet *turnTo(QWidget &hall, const QString &page)
    {
        QTabWidget &pages = static_cast<SheetPages &>(hall).pages();
        for (int each = 0; each < pages.count(); ++each)
            if (pages.tabText(each) == page)
                pages.setCurrentIndex(each);
        return dynamic_cast<WorkSheet *>(pages.currentWidget());
    }

    static void correct(HeadsAndLines &all, const QString &column, const QString &text)
    {
        all.lines().setFocus();
        all.lines().setCurrentField(column);
        press(u"F2"_s);
        type(text);
        press(u"Return"_s);
        all.settle();
    }

    void toTheTill()
    {
        till->show();
        till->activateWindow();
        QVERIFY(QTest::qWaitForWindowActive(till.get()));
        till->setFocus();
        QTest::qWait(0);
    }

    double paid() const { return till->lines().totals().paid; }

private slots:
    void initTestCase()
    {
        shop.database().run(u"update spkfk set lshj = 50 where spbh = '01020010'"_s); // half of it covers the cost
        setUp(u"业务控制"_s, u"打印前提示"_s, u"否"_s);
        setUp(u"打印机"_s, u"端口"_s, folder.filePath(u"printer"_s));
        AtTheTill::open();
        const std::unique_ptr<QWidget> hall = open(u"Ls_cxfajkdt_frm"_s);
        click(hall->findChild<QCheckBox *>(), { 5, 5 });
    }

    void cleanup() { till->lines().removeAll(); } // what a wrong price has left

    // The head beyond the name, then each article with what is typed into its line; what the customer scans, and pays.
    void soldAsMade_data()
    {
        QTest::addColumn<QString>("page");
        QTest::addColumn<QStringList>("head");
        QTest::addColumn<QStringList>("goods");
        QTest::addColumn<QStringList>("scans");
        QTest::addColumn<double>("pays");

        QTest::newRow("for some days") << u"限时"_s << QStringList{ {}, {}, {}, {} } << QStringList{ u"01020001 15"_s }
                                       << QStringList{ u"01020001"_s } << 15.0;
        QTest::newRow("up to two") << u"限量"_s << QStringList{ u"2"_s } << QStringList{ u"01020002 17"_s }
                                   << QStringList{ u"01020002"_s, u"01020002"_s } << 34.0;
        QTest::newRow("buy two, get one")
            << u"买赠"_s << QStringList{ u"2"_s, u"1"_s } << QStringList{ u"01020003 6"_s }
            << QStringList{ u"01020003"_s, u"01020003"_s } << 12.0;
        QTest::newRow("buy two, get one, at the usual price")
            << u"买赠"_s << QStringList{ u"2"_s, u"1"_s } << QStringList{ u"01040010"_s }
            << QStringList{ u"01040010"_s, u"01040010"_s } << 2 * 18.6;
        QTest::newRow("spend, add, get a gift")
            << u"满加钱送礼"_s << QStringList{ u"28"_s } << QStringList{ u"01040007 11"_s }
            << QStringList{ u"01020009"_s, u"01040007"_s } << 28.0 + 11;
        QTest::newRow("every second at half price")
            << u"买多逢偶数半价"_s << QStringList() << QStringList{ u"01020010"_s }
            << QStringList{ u"01020010"_s, u"01020010"_s } << 75.0;
        QTest::newRow("buy two, pay one less")
            << u"买多立减"_s << QStringList{ u"2"_s, u"1"_s } << QStringList{ u"01020011"_s }
            << QStringList{ u"01020011"_s, u"01020011"_s } << 12.6 * 2 - 1;
        QTest::newRow("many boxes") << QString() << QStringList{ {}, {}, {}, {}, u"3"_s, u"90"_s }
                                    << QStringList{ u"01030002"_s }
                                    << QStringList{ u"01030002"_s, u"01030002"_s, u"01030002"_s } << 21.5 * 0.9 * 3;
        QTest::newRow("in two of them: the lower kind counts")
            << u"买多逢偶数半价"_s << QStringList() << QStringList{ u"01020001"_s } << QStringList{ u"01020001"_s }
            << 15.0;
    }
    void soldAsMade()
    {
        QFETCH(QString, page);
        QFETCH(QStringList, head);
        QFETCH(QStringList, goods);
        QFETCH(QStringList, scans);
        QFETCH(double, pays);

        const std::unique_ptr<QWidget> hall = open(page.isEmpty() ? u"FrmPromotion_zhkcx"_s : u"Ls_cxfajkdt_frm"_s);
        WorkSheet *const sheet = page.isEmpty() ? static_cast<WorkSheet *>(hall.get()) : turnTo(*hall, page);
        sheet->setFocus();
        type(page + u"促销"_s);
        press(u"Return"_s);
        for (const QString &text : std::as_const(head)) {
            type(text);
            press(u"Return"_s);
        }
        for (const QString &line : std::as_const(goods)) {
            QVERIFY(qobject_cast<QLineEdit *>(QApplication::focusWidget()));
            const QStringList words = line.split(u' ');
            for (const QString &text : words)
                scan(text);
        }
        picture(hall.get(), u"scheme-"_s + QString::fromUtf8(QTest::currentDataTag()));
        {
            const Answer done(page.isEmpty() ? u"保存促销方案成功"_s : u"促销单保存完成"_s);
            sheet->commands().action(u"post")->trigger();
        }
        QVERIFY(sheet->lines().isEmpty());
        hall->close();
        toTheTill();
        for (const QString &code : std::as_const(scans))
            scan(code);
        QCOMPARE(paid(), pays);
        payCash();
        QCOMPARE(faults(), QString());
    }

    // Sold together or not at all, at the prices of the bundle.
    void bundle()
    {
        std::unique_ptr<QWidget> hall = open(u"Ls_cxfajkdt_frm"_s);
        WorkSheet *const sheet = turnTo(*hall, u"捆绑"_s);
        sheet->setFocus();
        for (const QString &text : { u"感冒组合"_s, u"01040009"_s, u"2"_s, u"12"_s })
            scan(text);
        {
            const Answer none(u"特价的商品不能促销"_s);
            scan(u"02020005"_s);
        }
        scan(u"01040008"_s);
        press(u"Return"_s); // no quantity
        {
            const Answer refused(u"促销数量不能为零"_s);
            sheet->commands().action(u"post")->trigger();
            QTest::qWait(0);
        }
        scan(u"1"_s);
        {
            const Answer free(u"的促销价为零，将免费赠送，确定吗？"_s, u"N"_s);
            sheet->commands().action(u"post")->trigger();
        }
        sheet->grid().setFocus();
        scan(u"30"_s);
        {
            const Answer done(u"捆绑促销单保存完成"_s);
            sheet->commands().action(u"post")->trigger();
        }
        hall->close();
        toTheTill();
        {
            const Answer chosen(u"捆绑促销"_s);
            press(u"Ctrl+K"_s);
        }
        QCOMPARE(paid(), 54.0);
        payCash();
    }

    // Who gives up one page and then stays for another has both.
    void staysForAnotherPage()
    {
        const std::unique_ptr<QWidget> hall = open(u"Ls_cxfajkdt_frm"_s);
        QList<WorkSheet *> sheets;
        for (const QString &page : { u"捆绑"_s, u"买多逢偶数半价"_s }) {
            sheets += turnTo(*hall, page);
            sheets.last()->setFocus();
            for (const QString &text : { u"组合"_s, u"01040009"_s })
                scan(text);
        }
        const Answer first(u"捆绑还有1行没有保存"_s, u"Y"_s);
        {
            const Answer second(u"买多逢偶数半价还有1行没有保存"_s, u"N"_s);
            QVERIFY(!hall->close());
        }
        for (WorkSheet *const sheet : std::as_const(sheets)) {
            sheet->reload();
            QCOMPARE(sheet->lines().count(), 1);
        }
        const Answer again(u"捆绑还有1行没有保存"_s, u"Y"_s), second(u"买多逢偶数半价还有1行没有保存"_s, u"Y"_s);
        QVERIFY(hall->close());
        QCOMPARE(value(u"select count(*) from temp_cuxfamx"_s), u"0"_s);
    }

    // Kept once, a promotion is made again from it: as it was, beside today's list prices.
    void madeAgain()
    {
        const std::unique_ptr<QWidget> hall = open(u"Ls_cxfajkdt_frm"_s);
        picture(hall.get(), u"hall"_s);
        QTabWidget &pages = static_cast<SheetPages *>(hall.get())->pages();
        const auto command = [&](const QString &caption) {
            for (QAction *const action : pages.currentWidget()->actions())
                if (action->text().startsWith(caption))
                    return action->trigger();
            QFAIL(qPrintable(caption));
        };
        desk.run(
            u"update cuxfamx set cxshl = 5, zengpshl = 3 where spid in (select spid from spkfk where spbh = '01020003')"_s);
        Dataset &all = *static_cast<HeadsAndLines *>(pages.widget(0))->heads().dataset();
        QVERIFY(all.locate({ { u"youxj"_s, 8 }, { u"tixing"_s, u"1 种商品另有优先价格"_s } })); // in two of them
        QVERIFY(all.locate({ { u"youxj"_s, 3 } }));
        {
            const Answer sure(u"确定保存促销方案吗？"_s, u"Tab, Return"_s), done(u"促销方案保存成功"_s);
            command(u"保存促销方案"_s);
        }
        desk.run(u"update spkfk set lshj = 11 where spbh = '01020003'"_s);
        WorkSheet *const sheet = turnTo(*hall, u"买赠"_s);
        {
            const Answer chosen(u"提取促销方案"_s), done(u"促销方案提取完成"_s), saved(u"促销单保存完成"_s);
            command(u"提取促销方案"_s);
            sheet->commands().action(u"post")->trigger();
        }
        QCOMPARE(value(u"select concat_ws(' ', cxfamch, spbh, cxjg, cxshl, zengpshl, lshj) "
                       "from cuxfamx where youxj = 3 order by cxfabh desc limit 1"_s),
            u"买赠促销 01020003 6 5 3 11"_s);
    }

    // The manager corrects in the list of all what the till then asks for.
    void corrected()
    {
        const std::unique_ptr<QWidget> hall = open(u"Ls_cxfajkdt_frm"_s);
        auto *const all = dynamic_cast<HeadsAndLines *>(static_cast<SheetPages &>(*hall).pages().widget(0));
        QVERIFY(all->heads().dataset()->locate({ { u"youxj"_s, 7 } }));
        QTRY_COMPARE(all->lines().dataset()->text(u"spbh"), u"01020011"_s);
        all->lines().setReadOnly(false);
        correct(*all, u"cxshl"_s, u"3"_s);
        {
            const Answer doubt(u"立减 24 元超过一半"_s, u"N"_s);
            all->lines().setCurrentField(u"cxje"_s);
            type(u"24"_s);
            press(u"Return"_s);
        }
        press(u"Escape"_s);
        {
            const Answer sure(u"立减 24 元超过一半"_s, u"Y"_s);
            correct(*all, u"cxje"_s, u"24"_s);
        }
        correct(*all, u"zengpshl"_s, u"1"_s); // who is sure isn't asked again
        correct(*all, u"cxje"_s, u"6"_s);
        QVERIFY_THROWS_EXCEPTION(Refused, correct(*all, u"cxshl"_s, u"2.5"_s));
        all->lines().dataset()->cancel();
        hall->close();
        toTheTill();
        for (int box = 0; box < 3; ++box)
            scan(u"01020011"_s);
        QCOMPARE(paid(), 12.6 * 3 - 6);
        payCash();
    }

    // What the hall says of a promotion is what the till does with it, also on a bill that was begun before.
    void soldAsListed_data()
    {
        QTest::addColumn<QString>("change");
        QTest::addColumn<QString>("state");
        const auto days = [](const QString &from, const QString &until) {
            return u"update cuxfamx set cxksrq = %1, cxjsrq = %2"_s.arg(from, until);
        };
        QTest::newRow("without days") << days(u"''"_s, u"''"_s) << u"进行中"_s;
        QTest::newRow("on its only day") << days(u"day_in(0)"_s, u"day_in(0)"_s) << u"进行中"_s;
        QTest::newRow("over, for one article of the bundle")
            << days(u"''"_s, u"case plh when 1 then day_in(-1) else '' end"_s) << u"已结束"_s;
        QTest::newRow("still to come") << days(u"day_in(1)"_s, u"day_in(2)"_s) << u"未开始"_s;
        QTest::newRow("switched off") << u"update gsetup set shurz = '否' where shezmc = '启用商品促销'"_s
                                      << u"未启用"_s;
    }
    void soldAsListed()
    {
        QFETCH(QString, change);
        QFETCH(QString, state);
        desk.runScript("create table before as select * from cuxfamx; create table heads as select * from cuxfahz;"
                       "delete from cuxfamx; delete from cuxfahz");
        QStringList goods{ u"01020010"_s, u"01020001"_s, u"01020002"_s, u"01020003"_s, u"01020005"_s, u"01020009"_s,
            u"01020011"_s, u"01030002"_s };
        QMap<QString, int> kinds;
        QList<Values> sold;
        for (const PromotionKind &kind : promotionKinds()) {
            const QString number = u"CX%1"_s.arg(kind.kind), article = goods.takeLast();
            kinds[article] = kind.kind;
            desk.run(u"insert into cuxfahz (cxfabh, youxj) values ('%1', %2)"_s.arg(number).arg(kind.kind));
            desk.run(u"insert into cuxfamx (cxfabh, plh, youxj, spid, cxjg, cxshl, zengpshl, cxje, cxkoul) "
                     "select '%1', 1, %2, spid, lshj * 0.9, 2, 1, 1, 90 from spkfk where spbh = '%3'"_s.arg(number)
                         .arg(kind.kind)
                         .arg(article));
            sold += { { u"spbh"_s, article }, { u"shl"_s, 2 },
                { u"cxfabh"_s, kind.kind == Bundle ? number : QString() } };
        }
        desk.run(u"insert into cuxfamx (cxfabh, plh, youxj, spid, cxjg, cxshl) "
                 "select 'CX4', 2, 4, spid, lshj, 1 from spkfk where spbh = '01040010'"_s);
        sold += { { u"spbh"_s, u"01040010"_s }, { u"shl"_s, 1 }, { u"cxfabh"_s, u"CX4"_s } };
        till->lines().add(sold);
        {
            const double before = paid();
            Answer told(u"请告诉顾客"_s);
            told.mustBeAsked = state != u"进行中";
            desk.runScript(change.toUtf8());
            const auto isFollowed = [&] { // as soon as the till has heard of it
                till->lines().priceAnew();
                return state == u"进行中" || paid() > before;
            };
            QTRY_VERIFY(isFollowed());
        }
        const std::unique_ptr<QWidget> hall = open(u"Ls_cxfajkdt_frm"_s);
        Dataset &listed
            = *dynamic_cast<HeadsAndLines *>(static_cast<SheetPages &>(*hall).pages().widget(0))->heads().dataset();
        for (auto each = kinds.cbegin(); each != kinds.cend(); ++each) {
            QVERIFY(listed.locate({ { u"youxj"_s, *each } }));
            const bool neverEnds = *each == ManyBoxes && state != u"未启用";
            QCOMPARE(listed.text(u"zhuangtai"), neverEnds ? u"进行中"_s : state);
            const double less = number(
                u"select sum(shl * lshj - sshje) from tmp_pos_mxls where dj > 0 and spbh = '%1'"_s.arg(each.key()));
            QVERIFY2((less > 0) == (listed.text(u"zhuangtai") == u"进行中"), qPrintable(each.key()));
        }
        hall->close();
        desk.runScript(
            "update gsetup set shurz = '是' where shezmc = '启用商品促销'; delete from cuxfamx; delete from cuxfahz;"
            "insert into cuxfamx select * from before; insert into cuxfahz select * from heads;"
            "drop table before, heads");
    }

    // The hall is open over midnight. What was made yesterday has ended, and hides nothing that is made for today.
    void madeAfterMidnight()
    {
        const std::unique_ptr<QWidget> hall = open(u"Ls_cxfajkdt_frm"_s);
        WorkSheet *const sheet = turnTo(*hall, u"限时"_s);
        const Tomorrow tomorrow;
        sheet->setFocus();
        for (const QString &text : { u"新年"_s, QString(), QString(), QString(), QString(), u"01020001"_s, u"14"_s })
            scan(text);
        {
            const Answer done(u"促销单保存完成"_s);
            sheet->commands().action(u"post")->trigger();
        }
        hall->close();
        toTheTill();
        scan(u"01020001"_s);
        QCOMPARE(paid(), 14.0);
        payCash();
    }

    // It never ends before it begins, and the hall says when.
    void ends()
    {
        const std::unique_ptr<QWidget> hall = open(u"Ls_cxfajkdt_frm"_s);
        auto *const all = dynamic_cast<HeadsAndLines *>(static_cast<SheetPages &>(*hall).pages().widget(0));
        QVERIFY(all->heads().dataset()->locate({ { u"youxj"_s, 1 } }));
        all->lines().setReadOnly(false);
        correct(*all, u"cxjsrq"_s, u"2099-12-31"_s);
        QVERIFY_THROWS_EXCEPTION(Refused, correct(*all, u"cxjsrq"_s, u"2020-12-31"_s));
        all->lines().dataset()->cancel();
        all->read();
        QCOMPARE(all->heads().dataset()->text(u"cxjsrq"), u"2099-12-31"_s);
    }

    // A saved one is changed under its number, and stays as it was corrected in the hall.
    void changed()
    {
        desk.run(u"update cuxfamx set cxshl = 4 where youxj = 95"_s);
        const QString before = value(u"select cxfabh from cuxfahz where youxj = 95"_s);
        const std::unique_ptr<QWidget> window = open(u"FrmPromotion_zhkcx"_s);
        auto *const sheet = static_cast<WorkSheet *>(window.get());
        SideList::of(*sheet).grid().setFocus();
        press(u"Return"_s);
        QCOMPARE(sheet->lines().count(), 1);
        picture(window.get(), u"many-boxes"_s);
        sheet->head().setText(u"cxkoul", u"85"_s);
        {
            const Answer done(u"保存促销方案成功"_s);
            sheet->commands().action(u"post")->trigger();
        }
        for (const QString &table : { u"cuxfamx"_s, u"cuxfahz"_s })
            QCOMPARE(
                value(u"select string_agg(concat_ws(' ', cxfabh, cxshl, cxkoul), ',') from %1 where youxj = 95"_s.arg(
                    table)),
                before + u" 4 85"_s);
    }
};

QTEST_MAIN(SchemesTest)
#include "SchemesTest.moc"
