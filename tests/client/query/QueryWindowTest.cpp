#include "client/query/QueryWindow.h"
#include "client/query/windows/Closing.h"
#include "client/query/windows/Queries.h"
#include "client/shell/MainWindow.h"
#include "client/shell/Session.h"
#include "client/shell/SystemLog.h"
#include "platform/data/IniFile.h"
#include "platform/reports/PagesView.h"
#include "platform/widgets/Grid.h"
#include "platform/widgets/Look.h"
#include "tests/client/query/PostedMonth.h"
#include "tests/support/TestShop.h"
#include "tests/support/TestUser.h"

#include <QAbstractItemView>
#include <QApplication>
#include <QLabel>
#include <QListWidget>
#include <QPlainTextEdit>
#include <QScrollArea>
#include <QTabWidget>
#include <QTemporaryDir>
#include <QTest>

using namespace Qt::StringLiterals;

// The queries of the menu, in the main window, on a shop that has bought goods today.
class QueryWindowTest : public QObject
{
    Q_OBJECT

private:
    QTemporaryDir folder;
    TestShop shop;
    IniFile ini{ {} };
    Session session{ shop.database(), ini };
    SystemLog log{ folder.path() };
    Modules modules;
    std::unique_ptr<TClientMainFrm> window;
    QStringList redisplayed;

    QString value(const QString &sql) { return shop.database().run(sql).first().value(0).toString(); }

    QueryWindow &open(const QString &module, const QString &parameter = {})
    {
        window->open(value(u"select gnbh from S_FunctionModuleList where RunModuleName = '%1' and RunPara = '%2'"_s.arg(
            module, parameter)));
        return *static_cast<QueryWindow *>(inFront());
    }
    QWidget *inFront() const
    {
        QWidget *const page = window->findChild<QTabWidget *>(u"rzpgcntrl_Main"_s)->currentWidget();
        const auto *const scrolled = qobject_cast<const QScrollArea *>(page); // a large one
        return scrolled ? scrolled->widget() : page;
    }
    QueryWindow *show(const QueryKind &kind)
    {
        modules.add(u"own"_s, [kind](Session &session, const ModuleCall &) { return new QueryWindow(session, kind); });
        window->openModule(u"own"_s, kind.title, kind.title);
        return static_cast<QueryWindow *>(inFront());
    }
    static void leave(QueryWindow &query)
    {
        query.close();
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    }
    static QTabWidget &pages(const QueryWindow &query) { return *query.findChild<QTabWidget *>(); }

private slots:
    void initTestCase()
    {
        applyLook(*qApp);
        qputenv("XDG_DATA_HOME", folder.path().toUtf8());
        User user;
        user.id = value(
            u"select ZhyID from S_Info_ZhiYuan where LoginName = 'admin' or ZhyName <> '' order by LoginName <> 'admin' limit 1"_s);
        user.name = u"王丽华"_s;
        user.level = u"总部"_s;
        user.isAdministrator = true;
        session.setUser(user);
        shop.warnOfNothing();
        shop.database().runScript(R"(
            insert into mchk (dwbh, danwbh, dwmch, zjm) values
                ('DWT1', '0701', '江源医药', 'jyyy'), ('DWT2', '0702', '北岭医药', 'blyy');
            create temp table bought (djbh text, dwbh text, place integer, spbh text, quantity numeric, price numeric);
            insert into bought values ('JHA00000901', 'DWT1', 1, '01020003', 10, 5), ('JHA00000902', 'DWT1', 1, '01020003', 5, 6),
                ('JHA00000902', 'DWT1', 2, '01020011', 2, 10.1), ('JHA00000903', 'DWT2', 1, '01020011', 3, 10.2);
            insert into cwk (djbh, djbs, djlx, rq, dwbh, zydengji, ywy)
            select distinct djbh, 'JHA', '120', to_char(current_date, 'yyyy-mm-dd'), dwbh, '总部', '尹小满' from bought;
            insert into ywmxk (djbh, dj_sn, dj_sort, spid, hw, shl, hshj, hsje, je, rq)
            select djbh, place, place, spid, 'HWI00000001', quantity, price, quantity * price, quantity * price,
                   to_char(current_date, 'yyyy-mm-dd') from bought join spkfk using (spbh);
            insert into splsk (plh, djbh, dj_sn, spid, hw, rkshl, rkje, rq)
            select 'Z' || row_number() over (), djbh, dj_sn, spid, hw, shl, je, rq from ywmxk where djbh like 'JHA0000090%';)");
        registerQueries(modules);
        for (const QString &redisplay : { u"CaXun_recur_Frm"_s, u"caxun_recur_ls"_s })
            modules.add(redisplay, [this](Session &, const ModuleCall &call) {
                redisplayed += call.parameter;
                return new QWidget;
            });
        window = std::make_unique<TClientMainFrm>(session, modules, log, u"城东店"_s);
        window->resize(1366, 697);
        window->show();
        QVERIFY(QTest::qWaitForWindowActive(window.get()));
    }

    void endsBeforeItBegins()
    {
        QueryWindow &query = open(u"CaXun_Design_Frm"_s, u"CG_MX"_s);
        query.fields()->setText(u"start_rq", u"2098-01-01"_s);
        QVERIFY_THROWS_EXCEPTION(Refused, query.run());
        leave(query);
    }

    // From the boxes to a row, its details, the ledger of its goods, and a document over that.
    void fromTheBoxesToADocument()
    {
        QueryWindow &query = open(u"CaXun_Design_Frm"_s, u"CG_MX"_s);
        press(u"Return, Return"_s);
        type(u"江源"_s);
        press(u"Return, Return, Return, Return"_s);
        QTRY_COMPARE(query.rows(0).count(), 3);
        QCOMPARE(query.rows(0).text(u"djbh"), u"JHA00000901"_s);

        pages(query).setCurrentIndex(1); // by goods
        QTRY_COMPARE(query.rows(0).count(), 2);
        QTRY_COMPARE(query.rows(1).count(), 2);
        QCOMPARE(query.rows(0).number(u"hsje"), 80.0);
        query.rows(0).next();
        QTRY_COMPARE(query.rows(1).count(), 1);
        query.rows(0).first();
        QTRY_COMPARE(query.rows(1).count(), 2);

        query.grid().view()->setFocus();
        const Answer ledger(u"商品帐页"_s, [&] {
            auto *const movements = QApplication::activeModalWidget()->findChild<QueryWindow *>();
            QTRY_VERIFY(movements->rows(0).count() > 0);
            QCOMPARE(movements->fields()->text(u"spbh"), u"01020003"_s);
            picture(QApplication::activeModalWidget(), u"ledger"_s);
            movements->rows(0).last();
            const Answer document(u"单据再现"_s, u"Escape"_s);
            press(u"F4"_s);
            press(u"Alt+T"_s);
        });
        press(u"F3"_s);
        QCOMPARE(redisplayed.size(), 1);
        query.rows(1).set(u"djbh", u"CPD00000001"_s);
        press(u"F4"_s); // a count doesn't open
        QCOMPARE(redisplayed.size(), 1);
        query.rows(1).cancel();
        press(u"F4"_s); // nothing to go on to from goods, but from their documents below
        QCOMPARE(redisplayed.value(1), u"JHA00000901"_s);
        leave(query);
    }

    // Typed or chosen; the arrow's key belongs to the box as long as the focus is there.
    void aBoxTakesItsTextFromAList()
    {
        QueryWindow &query = open(u"CaXun_Design_Frm"_s, u"CG_MX"_s);
        press(u"Return, Return"_s);
        type(u"江源"_s);
        press(u"F4"_s);
        QCOMPARE(query.fields()->text(u"danwei"), u"江源医药"_s);
        press(u"Return"_s);
        type(u"0102"_s);
        const Answer goods(u"商品"_s, [] {
            type(u"01020011"_s);
            press(u"Return"_s);
        });
        press(u"F4"_s);
        QCOMPARE(query.fields()->text(u"shangpin"), u"01020011"_s);
        press(u"Alt+Z"_s);
        QTRY_COMPARE(query.rows(0).count(), 1);
        leave(query);
    }

    // The lowest price of goods in one place is typed where it is seen. Another reading keeps the place.
    void aPriceIsTypedIntoTheList()
    {
        QueryWindow &query = open(u"KuCun_HW_ShL"_s);
        QTRY_VERIFY(query.rows(1).count() > 1);
        query.rows(0).next();
        QTRY_COMPARE(query.rows(1).text(u"hw"), query.rows(0).text(u"hw"));
        const QString place = query.rows(1).text(u"hw"), goods = query.rows(1).text(u"spid");
        query.grid().view()->setFocus();
        press(u"Tab"_s);
        query.grid().setCurrentField(u"zdshj"_s);
        type(u"3.5"_s);
        press(u"Return"_s); // on to the next one
        const QString next = query.rows(1).text(u"spid");
        query.commands().action(u"query")->trigger();
        QTRY_COMPARE(query.rows(1).text(u"spid"), next);
        QCOMPARE(query.rows(0).text(u"hw"), place);
        QCOMPARE(value(u"select string_agg(hw || spid, ' ') from hwsp where zdshj = 3.5"_s), place + goods);
        QTRY_VERIFY(
            value(u"select UserOperation from S_Logs where UserOperation like '%改为“3.5%'"_s).contains(u"最低"_s));

        const QString code = query.rows(1).text(u"spbh");
        query.fields()->focus(*query.fields()->field(u"code"));
        type(code);
        press(u"Return"_s);
        QTRY_COMPARE(query.rows(1).count(), 1);
        leave(query);
    }

    // What stands in the boxes is what the rows show, however she leaves them. Goods are known by their shelves.
    void theRowsFollowTheBoxes()
    {
        QueryWindow &shelves = open(u"KuCun_HW_ShL"_s);
        QTRY_VERIFY(shelves.rows(1).count() > 1);
        const auto all = [&](const QString &column, const QString &beginning) {
            const Dataset &rows = shelves.rows(1);
            for (int row = 0; row < rows.count(); ++row)
                if (!rows.textAt(row, column).startsWith(beginning))
                    return false;
            return !shelves.isBusy() && !rows.isEmpty();
        };
        type(u"zzzz"_s);
        press(u"Return"_s);
        QTRY_VERIFY(!shelves.isBusy() && shelves.rows(1).isEmpty());
        press(u"Alt+Z"_s);
        type(u"0102000"_s);
        press(u"Return"_s);
        QTRY_VERIFY(all(u"spbh"_s, u"0102000"_s));
        press(u"Alt+J"_s);
        type(u"a02"_s);
        click(shelves.grid(1).view()->viewport(), { 20, 13 });
        QTRY_VERIFY(all(u"jwh"_s, u"A02"_s));
        leave(shelves);

        QueryWindow &batches = open(u"KuCun_PiCi_ShL"_s);
        QTRY_VERIFY(batches.rows(0).count() > 1);
        press(u"Alt+H, Alt+Down, Return"_s);
        QTRY_VERIFY(!batches.isBusy());
        const QString place = batches.fields()->text(u"huowname");
        QTRY_COMPARE(QString::number(batches.rows(0).count()),
            value(u"select count(*) from sphwph join huoweizl using (hw) where huowname = '%1' and shl <> 0"_s.arg(
                place)));
        QCOMPARE(batches.rows(0).text(u"huowname"), place);
        const Rows another = shop.database().run(
            u"select hwbh, huowname from sphwph join huoweizl using (hw) where huowname <> :place and shl <> 0 limit 1"_s,
            { { u"place"_s, place } });
        press(u"Alt+H"_s);
        type(another.first().text(u"hwbh"));
        press(u"Return"_s);
        QTRY_COMPARE(batches.rows(0).text(u"huowname"), another.first().text(u"huowname"));
        leave(batches);
    }

    // Records at the left, at the right the lines of the current one, which are filled in.
    void linesAreTypedIntoBesideTheirRecords()
    {
        shop.database().runScript(R"(
            insert into GSP_kcyh_hz (djbh, FangAnName) values ('YH1', '一月'), ('YH2', '二月');
            insert into GSP_kcyh_mxls (djbh, spbh, spmch, shl) select djbh, '0' || n, '商品' || n, n
            from GSP_kcyh_hz cross join generate_series(1, 3) n;)");
        QueryKind kind{ .title = u"养护记录"_s,
            .pages = { { .lists
                = { { .statement = u"select djbh, FangAnName from GSP_kcyh_hz order by djbh desc"_s,
                        .layout = { KeptLayout::Schemes, u"GSP_kcyh_hz"_s },
                        .title = u"记录"_s,
                        .width = 300,
                        .key = { u"djbh"_s } },
                    { .statement
                        = u"select RowID, djbh, spbh, spmch, shl, YangHuCuoShi from GSP_kcyh_mxls where djbh = :djbh order by RowID"_s,
                        .layout = { KeptLayout::OwnColumns, u"records"_s },
                        .columns = { { u"spbh"_s, u"编号"_s }, { u"spmch"_s, u"名称"_s },
                            { .field = u"YangHuCuoShi"_s, .title = u"养护措施"_s, .width = 200, .editable = true } },
                        .follows = true,
                        .place = QueryList::Beside,
                        .key = { u"RowID"_s },
                        .table = u"GSP_kcyh_mxls"_s } } } },
            .runsAtOnce = true,
            .onOpened = [](QueryWindow &window) {
                Dataset &lines = window.rows(1);
                lines.beforePost = [&lines] {
                    if (lines.text(u"YangHuCuoShi") == u"无")
                        throw Refused(u"请写明措施"_s);
                };
            } };
        QueryWindow *const query = show(kind);
        QTRY_COMPARE(query->rows(1).count(), 3);
        QTRY_VERIFY(!query->isBusy());
        const auto measures = [&] {
            return value(
                u"select string_agg(djbh || spbh || YangHuCuoShi, ' ') from GSP_kcyh_mxls where YangHuCuoShi <> ''"_s);
        };

        query->grid(1).view()->setFocus();
        query->grid(1).setCurrentField(u"YangHuCuoShi"_s);
        type(u"通风"_s);
        press(u"Return"_s);
        type(u"除湿"_s);
        click(query->grid(0).view()->viewport(), { 20, 39 }); // the other record
        QTRY_COMPARE(query->rows(1).text(u"djbh"), u"YH1"_s);
        QCOMPARE(measures(), u"YH201通风 YH202除湿"_s);
        picture(window.get(), u"records"_s);

        query->grid(1).view()->setFocus();
        type(u"无"_s);
        {
            const Answer refusal(u"请写明措施"_s);
            click(query->grid(0).view()->viewport(), { 20, 13 });
        }
        QTRY_COMPARE(query->rows(0).text(u"djbh"), u"YH1"_s); // where the line is that has to be mended
        QCOMPARE(query->rows(1).text(u"YangHuCuoShi"), u"无"_s);
        {
            const Answer stays(u"仍要退出吗"_s, u"Escape"_s);
            query->close();
        }
        {
            const Answer goes(u"仍要退出吗"_s, u"Left, Return"_s);
            leave(*query);
        }
        QCOMPARE(measures(), u"YH201通风 YH202除湿"_s);
    }

    void aQueryIsStopped()
    {
        QueryWindow *const query = show({ .title = u"慢"_s,
            .boxes = { { .field = { .name = u"seconds"_s, .caption = u"秒"_s }, .start = u"60"_s } },
            .pages = { { .lists = { { .statement = u"select 1 as shl from pg_sleep(:seconds ::integer)"_s,
                             .layout = { KeptLayout::OwnColumns, u"slow"_s },
                             .failure = u"语句有错"_s } } } } });
        const auto asleep = [&] {
            return value(
                u"select count(*) from pg_stat_activity where query like 'select 1 as shl%' and state = 'active' "
                "and datname = current_database()"_s)
                .toInt();
        };
        press(u"Return"_s);
        QTRY_COMPARE(asleep(), 1);
        press(u"Escape"_s);
        QVERIFY(!query->isBusy());
        QTRY_COMPARE(asleep(), 0);
        query->fields()->setText(u"seconds", u"0"_s);
        press(u"Alt+Z"_s);
        QTRY_COMPARE(query->rows(0).count(), 1);
        {
            const Answer wrong(u"语句有错"_s);
            query->read(0, u"select 1 as shl from nowhere"_s);
            QTRY_VERIFY(!query->isBusy());
            QTest::qWait(50); // for the box
        }
        QVERIFY(query->rows(0).isEmpty());
        leave(*query);
    }

    // It would have all columns, those that are withheld, too.
    void aListWithoutItsLayoutStaysEmpty()
    {
        shop.database().run(u"alter table gridwidthtable rename to away"_s);
        QueryWindow *const query = show({ .title = u"无版面"_s,
            .pages = { { .lists = { { .statement = u"select 1 as shl, 2 as cost_price"_s,
                             .layout = { KeptLayout::OwnColumns, u"unread"_s },
                             .failure = u"版面有错"_s } } } } });
        QTest::qWait(50); // for its titles
        QVERIFY(query->grid().columns().isEmpty());
        {
            const Answer wrong(u"版面有错"_s);
            press(u"Alt+Z"_s);
            QTRY_VERIFY(!query->isBusy());
            QTest::qWait(50); // for the box
        }
        QVERIFY(query->grid().columns().isEmpty());
        shop.database().run(u"alter table away rename to gridwidthtable"_s);
        press(u"Alt+Z"_s);
        QTRY_COMPARE(query->rows(0).count(), 1);
        QCOMPARE(query->grid().columns().size(), 2);
        leave(*query);
    }

    // A query is rows and no code; what is wrong with them is told to whoever writes them.
    void aQueryIsRows()
    {
        shop.database().runScript(R"(
            insert into queryfa (queryid, runtitle) values ('NEW', '新查询');
            insert into queryfmx (queryid, lx, paraid, labtitle, fieldtaborder, fieldwidth, paragx, fieldname) values
                ('NEW', 'L', 'code', '编号', 1, 2, '', ''), ('NEW', 'L', 'hint', '只查本店', 9, 2, '', ''), ('NEW', 'P', 'code', '', 1, 2, '左匹配', 'spbh'),
                ('NEW', 'P', 'who', '', 2, 2, '约等于', 'username'), ('NEW', 'P', 'start_time', '', 4, 2, '=', 'ontime');
            insert into qrpage (queryid, pageid, pagecap, datasetid, datasetchn) values ('NEW', 'p1', '商品', 'd1', '商品'), ('NEW', 'p2', '错误', 'd2', '错误');
            insert into queryset (queryid, datasetid, zdysqls, havezcx) values
                ('NEW', 'd1', 'select spbh, spmch, :who as who, ''12:00'' as ontime from spkfk where spbh like :code order by spbh', 'N'),
                ('NEW', 'd2', 'select nothing from spkfk', 'N');)");
        session.ini().set(u"界面控制"_s, u"查询默认开始时间"_s, u"08:00:00"_s);
        const auto open = [&] { window->openModule(u"CaXun_Design_Frm"_s, u"新查询"_s, u"NEW"_s); };
        {
            const Answer operation(u"who抬头上运算符错误"_s);
            open();
        }
        auto &query = *static_cast<QueryWindow *>(inFront());
        QCOMPARE(query.fields()->text(u"who"), session.user().name);
        QVERIFY(std::ranges::any_of(query.findChildren<QLabel *>(),
            [](const QLabel *label) { return label->isVisible() && label->text() == u"只查本店"; }));
        QCOMPARE(query.fields()->text(u"start_time"), u"08:00:00"_s);
        type(u"0102001"_s);
        press(u"Alt+Z"_s);
        QTRY_COMPARE(query.rows(0).count(), 2);
        QCOMPARE(query.rows(0).text(u"who"), QString());
        {
            const Answer wrong(u"超时引起的：select nothing from spkfk"_s);
            pages(query).setCurrentIndex(1);
            QTRY_VERIFY(!query.isBusy());
            QTest::qWait(50);
        }
        leave(query);
        for (const auto &[table, column] : { std::pair(u"queryfmx"_s, u"paraid"_s),
                 std::pair(u"queryjg"_s, u"fieldname"_s) }) { // two controls of one name
            shop.database().run(u"insert into %1 (queryid, %2%3) values ('NEW', 'CODE'%4)"_s.arg(table, column,
                column == u"paraid" ? u", lx"_s : QString(), column == u"paraid" ? u", 'P'"_s : QString()));
            QVERIFY_THROWS_EXCEPTION(Refused, open());
            shop.database().run(u"delete from %1 where queryid = 'NEW' and %2 = 'CODE'"_s.arg(table, column));
        }
    }

    // The lines of a transfer say on paper between which places it went.
    void transfersBetweenPlaces()
    {
        shop.database().runScript(R"(
            insert into dbhz (djbh, rq, dchw, drhw)
            select 'HWD1', to_char(current_date, 'yyyy-mm-dd'), min(hw) filter (where huowname = '营业大厅'),
                   min(hw) filter (where huowname = '常温库') from huoweizl;
            insert into dbmx (djbh, dj_sn, spid, shl) values ('HWD1', 1, 'SPH00000001', 5);)");
        QueryWindow &query = open(u"djcaxun_hwdb_frm"_s);
        query.fields()->focus(*query.fields()->field(u"dchwname"));
        for (const QString &place : { u"营业大厅"_s, u"常温库"_s }) {
            const Answer places(u"货位"_s, [place] {
                auto *const list = QApplication::activeModalWidget()->findChild<QAbstractItemView *>();
                const QAbstractItemModel &rows = *list->model();
                QVERIFY(rows.rowCount() > 2); // all of them
                list->setCurrentIndex(rows.match(rows.index(0, 0), Qt::DisplayRole, place).value(0));
                press(u"Return"_s);
            });
            press(u"Return"_s);
            QCOMPARE(query.fields()->text(place == u"常温库" ? u"drhwname" : u"dchwname"), place);
        }
        press(u"Alt+Z"_s);
        QTRY_COMPARE(query.rows(1).count(), 1);
        const Answer paper(u"打印预览"_s, [] {
            QWidget *const preview = QApplication::activeModalWidget();
            picture(preview, u"transfer-printed"_s);
            QString printed;
            for (QWidget *const each : preview->findChildren<QWidget *>())
                if (const auto *const pages = dynamic_cast<const PagesView *>(each))
                    for (const PrintedItem &item : pages->report().pages.first().items)
                        printed += item.text;
            QVERIFY2(printed.contains(u"调出货位：营业大厅") && printed.contains(u"调入货位：常温库"),
                qUtf8Printable(printed));
            press(u"Alt+Q"_s);
        });
        query.commands().action(u"preview")->trigger();
        leave(query);
    }

    // What is typed into either box is looked for in its own way; limits are typed where the stock is seen.
    void theWholeStock()
    {
        shop.database().run(u"update spkfk set jingd = '代销' where spbh = '01020003'"_s);
        QueryWindow &query = open(u"KuCun_Whole_Frm"_s);
        QTRY_COMPARE(query.rows(0).count(), 300);
        for (const QString &code : { u"01020011"_s, u"01020003"_s }) { // the next one is typed into the list
            type(code);
            press(u"Return"_s);
            QTRY_COMPARE(query.rows(0).text(u"spbh"), code);
        }
        query.fields()->focus(*query.fields()->field(u"jingd"));
        type(u"代"_s);
        press(u"Return"_s);
        QTRY_VERIFY(!query.isBusy());
        QCOMPARE(query.rows(0).text(u"spbh"), u"01020003"_s);
        query.grid().setCurrentField(u"kcsx"_s);
        type(u"40"_s);
        press(u"Return"_s);
        {
            const Answer done(u"周、月、年销量统计完成"_s);
            query.commands().action(u"sales")->trigger();
        }
        QTRY_COMPARE(query.rows(0).count(), 300);
        QCOMPARE(value(u"select kcsx from spkfk where spbh = '01020003'"_s), u"40"_s);
        leave(query);
    }

    void goodsAreFoundByTheirName()
    {
        QueryWindow &query = open(u"CaXun_shpzy"_s);
        {
            const Answer none(u"商品选择错误，请重新选择！"_s);
            press(u"Alt+R"_s);
        }
        query.fields()->focus(*query.fields()->field(u"spmch"));
        {
            const Answer none(u"没有可选商品！"_s);
            type(u"没有这个"_s);
            press(u"Return"_s);
            QTest::qWait(50);
        }
        query.fields()->setText(u"spmch"_s, {});
        type(u"01020003"_s);
        press(u"Return, Return"_s);
        QTRY_COMPARE(query.rows(0).count(), 3);
        QCOMPARE(query.fields()->text(u"spbh"), u"01020003"_s);
        QVERIFY(!query.fields()->text(u"shpgg").isEmpty());

        // Another name that isn't found doesn't stand over the old goods.
        query.fields()->focus(*query.fields()->field(u"spmch"));
        press(u"Ctrl+A"_s);
        const Answer none(u"没有可选商品！"_s);
        type(u"没有这个"_s);
        press(u"Return"_s);
        QTest::qWait(50);
        QCOMPARE(query.fields()->text(u"spbh"), QString());
        leave(query);
    }

    // What was sold over the counter stands under the number of its receipt.
    void receiptsInTheLedger()
    {
        shop.database().runScript(R"(
            insert into retmast (lshh, djbh, xiaoph) values ('POS1', 'XSLLSA00000005', 'LSA00000004');
            insert into splsk (plh, djbh, spid, hw, chkshl, rq)
            select 'ZZ', 'XSLLSA00000005', spid, 'HWI00000001', 1, to_char(current_date, 'yyyy-mm-dd')
            from spkfk where spbh = '01010001';)");
        QueryWindow &query = open(u"CaXun_shpzy"_s);
        query.fields()->focus(*query.fields()->field(u"start_rq"));
        type(value(u"select sptm from spkfk where spbh = '01010001'"_s)); // no date
        press(u"Return"_s);
        QTRY_VERIFY(query.rows(0).count() > 0);
        query.rows(0).last();
        QCOMPARE(query.rows(0).text(u"djbh"), u"LSA00000004"_s);
        press(u"F4"_s);
        QCOMPARE(redisplayed.last(), u"POS1"_s);
        inFront()->close();
        leave(query);
    }

    void aProductAtAGlance()
    {
        QueryWindow &query = open(u"CaXun_shpdpfx"_s);
        type(u"2026-01-01"_s);
        press(u"Return"_s);
        type(u"01020003"_s);
        press(u"Return"_s);
        QTRY_COMPARE(query.rows(0).count(), 2); // bought
        pages(query).setCurrentIndex(0);
        QTRY_VERIFY(query.rows(1).count() > 0);
        QCOMPARE(query.findChild<QLabel *>(u"kcshl"_s)->text(),
            value(u"select kcshl from spkfjc join spkfk using (spid) where spbh = '01020003'"_s));
        picture(window.get(), u"product"_s);
        leave(query);
    }

    void aListIsPrintedAndKeptAsItLooks()
    {
        QueryWindow &query = open(u"CaXun_Design_Frm"_s, u"CG_MX"_s);
        press(u"Alt+Z"_s);
        QTRY_COMPARE(query.rows(0).count(), 4);
        {
            const Answer paper(u"打印预览"_s, [] {
                picture(QApplication::activeModalWidget(), u"printed"_s);
                press(u"Alt+Q"_s);
            });
            query.commands().action(u"preview")->trigger();
        }
        // A designed form may print the other pages, too.
        shop.database().runScript(R"(
            insert into S_Report (ReportID, ReportCode, ReportName, ReportData) values ('RT1', 'CG_MX_采购明细', '两页',
                convert_to(E'report title=两页\ndata height=6\ntext box=0,0,90,6 text=[djbh]\n'
                    'data height=6 rows=frDBDataSet_rows_CG_MX_3\ntext box=0,0,90,6 text="[dwmch] [hsje]"', 'utf8'));)");
        {
            const Answer paper(u"打印预览"_s, [] {
                picture(QApplication::activeModalWidget(), u"printed-pages"_s);
                press(u"Alt+Q"_s);
            });
            query.commands().action(u"preview")->trigger();
        }
        pages(query).setCurrentIndex(2);
        QCOMPARE(query.rows(0).count(), 2);
        pages(query).setCurrentIndex(0);

        const auto amounts = [&] {
            const QList<GridColumn> columns = query.grid().columns();
            return *std::find_if(
                columns.cbegin(), columns.cend(), [](const GridColumn &column) { return column.field == u"hsje"; });
        };
        query.grid().changeColumn(u"hsje", [](GridColumn &column) { column.width = 123; });
        {
            const Answer kept(u"网格字体宽度颜色大小保存完成"_s);
            query.commands().action(u"columns")->trigger();
        }
        QCOMPARE(amounts().format, u"0.00"_s);
        QCOMPARE(amounts().footer, GridColumn::Footer::Sum);
        QCOMPARE(
            value(u"select gridwidth from gridwidthtable where fangabh = 'CG_MXpage_CG_MX' and fieldname = 'hsje'"_s),
            u"123"_s);
        leave(query);
    }

    void recordsAreAddedUp()
    {
        QueryWindow &query = open(u"CaXun_Design_Frm"_s, u"CG_MX"_s);
        {
            const Answer early(u"请先查询"_s);
            query.commands().action(u"summary")->trigger();
            QTest::qWait(1);
        }
        query.run();
        QTRY_COMPARE(query.rows(0).count(), 4);
        const auto tick = [](const QString &list, const QString &column) {
            for (const QListWidget *const each : QApplication::activeModalWidget()->findChildren<QListWidget *>())
                if (each->accessibleName() == list)
                    each->findItems(column, Qt::MatchExactly).constFirst()->setCheckState(Qt::Checked);
        };
        const Answer choice(u"记录汇总选择"_s, [&] {
            const Answer nothing(u"汇总或平均选项必须选择不能同时为空！"_s);
            press(u"Return"_s);
            tick(u"分类选择"_s, u"单位名称"_s);
            tick(u"汇总选择"_s, u"含税金额"_s);
            tick(u"平均选择"_s, u"含税单价"_s);
            picture(QApplication::activeModalWidget(), u"summary"_s);
            press(u"Return"_s);
        });
        const Answer result(u"记录汇总"_s, [] {
            auto *const sums = QApplication::activeModalWidget()->findChild<QueryWindow *>();
            QTRY_COMPARE(sums->rows(0).count(), 2);
            picture(QApplication::activeModalWidget(), u"summary-result"_s);
            QCOMPARE(sums->rows(0).text(u"dwmch"), u"北岭医药"_s);
            QCOMPARE(sums->rows(0).number(u"hsje_sum"), 30.6);
            sums->rows(0).next();
            QCOMPARE(sums->rows(0).number(u"hsje_sum"), 100.2);
            press(u"Alt+C"_s);
        });
        query.commands().action(u"summary")->trigger();
        leave(query);
    }

    // Once a month, and then its reports are there.
    void aMonthIsClosed()
    {
        postMonth(shop.database());
        open(u"ymjz_report_frm"_s); // nothing yet
        shop.database().run(u"insert into pos_mast (lshh, rq) values ('waits', '2026-01-02')"_s);
        window->open(value(u"select gnbh from S_FunctionModuleList where RunModuleName = 'cw_ymjz_frm'"_s));
        auto *const closing = static_cast<Tcw_ymjz_frm *>(inFront());
        const auto steps = [&] { return closing->findChild<QPlainTextEdit *>()->toPlainText(); };
        QVERIFY2(steps().contains(u"没有日结过账"_s), qUtf8Printable(steps()));
        closing->setFocus();
        const QDate today = session.now().date();
        type(today.addDays(28 - today.day()).addMonths(1).toString(Qt::ISODate));
        {
            // Nothing would be left for its own end.
            const Answer nextMonth(u"月还没有结转，现在结转，它就并入"_s, u"Escape"_s);
            press(u"Alt+Z"_s);
        }
        QVERIFY2(steps().endsWith(u"没有结转"), qUtf8Printable(steps()));
        const auto reopen = [closing] { // as if from another window
            closing->hide();
            closing->show();
            closing->setFocus();
        };
        shop.database().run(u"delete from pos_mast where lshh = 'waits'"_s);
        reopen();
        QVERIFY2(!steps().contains(u"没有日结过账"_s), qUtf8Printable(steps()));
        press(u"Ctrl+A"_s);
        type(session.today());
        press(u"Return"_s);
        type(u"月底"_s);
        shop.database().run(u"update splsk set rq = '2999-01-01' where plh = (select max(plh) from splsk)"_s);
        const Answer clock(u"帐上已有 2999-01-01 的业务"_s, u"Alt+Y"_s), sure(u"结转后不能撤销"_s, u"Alt+Y"_s);
        press(u"Alt+Z"_s);
        QVERIFY2(steps().endsWith(u"开始结转-->>\n结转完成!"), qUtf8Printable(steps()));
        QTRY_COMPARE(value(u"select UserName from S_Logs where UserOperation like '结转%'"_s), session.user().name);
        {
            const Answer again(u"结转后不能撤销"_s, u"Alt+Y"_s), twice(u"已经结转，不能重复结转"_s);
            press(u"Alt+Z"_s);
        }
        QVERIFY(steps().endsWith(u"开始结转-->>"));
        picture(window.get(), u"closing"_s);
        shop.database().run(u"select move_money('cash', 'JHJ1', 5)"_s);
        reopen();
        QVERIFY2(steps().contains(u"本次将结转"_s), qUtf8Printable(steps()));
        closing->leave();
        QCOMPARE(value(u"select beizhu from jzlsk"_s), u"月底"_s);

        QueryWindow &reports = open(u"ymjz_report_frm"_s);
        pages(reports).setCurrentIndex(1);
        QTRY_VERIFY(reports.rows(1).count() > 0);
        picture(window.get(), u"closing-reports"_s);
        {
            const Answer month(u"历史月末结转报表选择"_s);
            press(u"Alt+M"_s);
        }
        auto *const another = static_cast<QueryWindow *>(inFront());
        QVERIFY(another != &reports);
        leave(*another);
        leave(reports);
    }

    // A neighbour fetches what a member buys: his telephone doesn't stand beside her name.
    void buyersHaveTheirOwnPhones()
    {
        shop.database().runScript(R"(do $$ declare bill text; name text; phone text; begin
            for name, phone in values ('', ''), ('赵买药', '13800000000') loop
                bill := open_bill();
                perform scan(bill, '01020003');
                update tmp_pos_mast set idcardName = name, lxrdh = phone where lshh = bill;
                perform pay(bill, card => '6WWW00003');
            end loop; end $$;)");
        QueryWindow &query = open(u"CaXun_Design_Frm"_s, u"LS_MX"_s);
        query.run();
        QTRY_VERIFY(!query.isBusy());
        QStringList buyers;
        for (int row = 0; row < query.rows(0).count(); ++row)
            if (query.rows(0).textAt(row, u"spbh") == u"01020003")
                buyers += query.rows(0).textAt(row, u"gouyr") + query.rows(0).textAt(row, u"lxrdh");
        QCOMPARE(buyers, QStringList({ u"张春花12000001002"_s, u"赵买药13800000000"_s }));
        leave(query);
    }

    // An approval with all its signatures may be a refusal.
    void whatWasRefused()
    {
        shop.database().runScript(R"(
            insert into gsp_bhgyp_shenpi (djbh, rq, zydengji, GSP_Agree_QS, spid)
            values ('GBC00000902', to_char(current_date, 'yyyy-mm-dd'), '总部', '否', 'SPH00000001');
            insert into GSP_ShouYingYaoPin_Info (djbh, rq, zydengji, GSP_Agree_QS)
            values ('GAD00000902', to_char(current_date, 'yyyy-mm-dd'), '总部', '否');
            insert into GSP_ShouYingQiYe_Info (djbh, rq, zydengji, GSP_Agree_QS)
            values ('GPR00000902', to_char(current_date, 'yyyy-mm-dd'), '总部', '否');)");
        QueryWindow &query = open(u"CaXun_Design_Frm"_s, u"GSP_YS"_s);
        query.run();
        int signedPages = 0;
        for (int page = 0; page < pages(query).count(); ++page) {
            pages(query).setCurrentIndex(page);
            QTRY_VERIFY(!query.isBusy());
            if (!query.rows(0).has(u"qs_signature"))
                continue;
            ++signedPages;
            QCOMPARE(query.rows(0).text(u"shpjl"), u"不同意"_s);
            QVERIFY(std::ranges::any_of(query.grid().columns(),
                [](const GridColumn &column) { return column.visible && column.title == u"审批结论"; }));
        }
        QCOMPARE(signedPages, 3);
        leave(query);
    }

    // Every page of every query has rows, prints, and leads on from its rows to a document or the ledger of the goods.
    void allOfThemAnswer()
    {
        shop.database().runScript(R"(do $$ declare bill constant text := open_bill(); begin
            perform scan(bill, '01010001');
            insert into GSP_ChuFang_hz (djbh, gouyr) values ('CFD00000901', '周老伯');
            insert into GSP_ChuFang_mx (djbh, dj_sn, spid, shl) values ('CFD00000901', 1, 'SPH00000001', 1);
            update tmp_pos_mast set chfdjbh = 'CFD00000901' where lshh = bill;
            perform pay(bill); end $$; -- after the closing
            insert into gsp_jxdjhz (djbh, djbs, rq, zydengji) values ('JHH00000901', 'JHH', to_char(current_date, 'yyyy-mm-dd'), '总部');
            insert into gsp_jxdjmx (djbh, dj_sn, spid, shl) values ('JHH00000901', 1, 'SPH00000001', 5);
            insert into jxdjhz (djbh, djbs, rq, zydengji) values ('JHG00000901', 'JHG', to_char(current_date, 'yyyy-mm-dd'), '总部');
            insert into jxdjmx (djbh, dj_sn, spid, shl) values ('JHG00000901', 1, 'SPH00000001', 5);
            insert into gsp_bhgyp_shenpi (djbh, rq, spid, zydengji) select 'GBF00000901', rq, 'SPH00000001', zydengji from jxdjhz where djbh = 'JHG00000901';
            insert into GSP_ShouYingYaoPin_Info (djbh, rq, zydengji) select 'GAD00000901', rq, zydengji from jxdjhz where djbh = 'JHG00000901';
            insert into GSP_ShouYingQiYe_Info (djbh, rq, zydengji) select 'GAH00000901', rq, zydengji from jxdjhz where djbh = 'JHG00000901';)");
        int opened = 0;
        for (const Rows::Row function : shop.database().run(u"select * from S_FunctionModuleList order by gnbh"_s)) {
            const QString module = function.text(u"RunModuleName"), name = module + function.text(u"RunPara");
            if (!modules.find(module) || module == u"cw_ymjz_frm" || module == u"BiaoQianPrint")
                continue;
            ++opened;
            QueryWindow &query = open(module, function.text(u"RunPara"));
            for (Field *const box : query.fields() ? query.fields()->fields() : QList<Field *>()) {
                const bool takesParts = module == u"CaXun_Design_Frm"; // of names: see names_meant
                const bool standsForARecord
                    = dynamic_cast<ChoiceField *>(box) || (dynamic_cast<PickField *>(box) && !takesParts);
                if (!standsForARecord || box->isReadOnly())
                    continue;
                const QString before = box->text();
                box->setText(u"没有的"_s);
                box->setModified(true);
                const auto refused = [&] {
                    try {
                        query.fields()->collect();
                        return false;
                    } catch (const Refused &) {
                        return true;
                    }
                };
                QVERIFY2(refused(), qUtf8Printable(name + box->caption()));
                box->setText(before);
            }
            if (query.fields())
                query.fields()->setValues({ { u"spbh"_s, u"01010001"_s }, { u"spid"_s, u"SPH00000001"_s },
                    { u"BeginDate"_s, session.today() }, { u"found"_s, u"6999002000108"_s },
                    { u"dchwname"_s, u"营业大厅"_s }, { u"drhwname"_s, u"常温库"_s } });
            for (Field *const box : query.fields() ? query.fields()->fields() : QList<Field *>()) {
                const QString day = box->text();
                if (!dynamic_cast<DateField *>(box) || box->isReadOnly() || box->name() == u"BeginDate") // may be open
                    continue;
                box->setText({}); // texts would compare with it: nothing was sold, the stock was 0
                QVERIFY_THROWS_EXCEPTION(Refused, query.run());
                box->setText(day);
            }
            query.run();
            for (int page = 0; page < pages(query).count(); ++page) {
                pages(query).setCurrentIndex(page);
                QTRY_VERIFY(!query.isBusy());
                picture(window.get(), name + QString::number(page));
                QVERIFY2(!query.grid().dataset()->isEmpty(), qUtf8Printable(name + pages(query).tabText(page)));
                if (QAction *const preview = query.commands().action(u"preview")) {
                    const Answer paper(u"打印预览"_s, [&] {
                        QApplication::activeModalWidget()->resize(1240, 860); // the whole width of a page
                        picture(QApplication::activeModalWidget(), u"printed-"_s + name + QString::number(page));
                        press(u"Alt+Q"_s);
                    });
                    preview->trigger();
                }
                if (query.commands().action(u"ledger") && query.grid().dataset()->has(u"spbh")) {
                    const Answer ledger(u"商品帐页"_s, u"Alt+T"_s);
                    if (query.commands().action(u"document"))
                        query.commands().action(u"ledger")->trigger();
                    else
                        query.grid().onTaken(); // Enter goes on from a sum, too
                }
                if (query.commands().action(u"document") && query.grid().dataset()->has(u"djbh")) {
                    query.commands().action(u"document")->trigger();
                    QVERIFY2(inFront() != &query, qUtf8Printable(name + pages(query).tabText(page)));
                    inFront()->close();
                    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
                    QCOMPARE(inFront(), &query);
                }
            }
            leave(query);
        }
        QVERIFY(opened > 20);
    }
};

QTEST_MAIN(QueryWindowTest)
#include "QueryWindowTest.moc"
