#include "client/shell/Report.h"

#include "client/shell/GridLayouts.h"
#include "client/shell/GridRows.h"
#include "client/shell/Session.h"
#include "platform/data/DataFolder.h"
#include "platform/data/Files.h"
#include "platform/data/IniFile.h"
#include "platform/widgets/Grid.h"
#include "platform/widgets/Look.h"
#include "tests/support/TestShop.h"
#include "tests/support/TestUser.h"

#include <QDir>
#include <QLineEdit>
#include <QStandardPaths>
#include <QTemporaryDir>
#include <QTest>

using namespace Qt::StringLiterals;

class ReportTest : public QObject
{
    Q_OBJECT

private:
    TestShop shop;
    IniFile ini{ {} };
    Session session{ shop.database(), ini };
    Dataset goods{ shop.database() };
    QWidget window;
    Grid *const grid = new Grid(&window);

    QString templatesOf(const QString &code)
    {
        return shop.database()
            .run(u"select string_agg(ReportFileName, ' ' order by ReportName) as names from S_Report "
                 "where ReportCode = :code"_s,
                { { u"code"_s, code } })
            .first()
            .text(u"names");
    }

private slots:
    void initTestCase()
    {
        QStandardPaths::setTestModeEnabled(true);
        applyLook(*qApp);
        User user; // who may export
        user.id = u"admin"_s;
        session.setUser(user);
        goods.open(u"select spid, spbh, spmch, shpgg, dw, shengccj, lshj from spkfk order by spbh limit 60"_s);
        grid->setDataset(&goods);
        applyLayout(*grid, session, { KeptLayout::Schemes, u"nothing"_s });
        grid->changeColumn(u"spid", [](GridColumn &column) { column.visible = false; });
        grid->changeColumn(u"lshj", [](GridColumn &column) { column.footer = GridColumn::Footer::Sum; });
        window.resize(800, 500);
        window.show();
    }

    // A list prints before anybody has designed anything, with the columns that its grid shows.
    void previewsAList()
    {
        Report report(session, ReportCode{ u"test"_s, u"基础信息"_s });
        report.addRows(u"goods"_s, *grid, u"商品信息"_s);
        const Answer seen(u"打印预览 - 商品信息"_s, [] {
            picture(qApp->activeModalWidget(), u"preview"_s);
            press(u"Alt+Q"_s);
        });
        QVERIFY(report.preview(&window));
    }

    void withoutRowsAndTemplatesItRefuses()
    {
        QVERIFY_THROWS_EXCEPTION(Refused, Report(session, ReportCode{ u"none"_s, {} }).preview(&window));
        QVERIFY_THROWS_EXCEPTION(Refused, Report(session, ReportFolder{ u"none"_s, u"FPH"_s }).print(&window));
    }

    void managesTemplates()
    {
        const auto name = [](const QString &name) {
            return [name] {
                type(name);
                press(u"Return"_s);
            };
        };
        Report report(session, ReportCode{ u"JHA"_s, u"单据报表"_s });
        report.addRows(u"goods"_s, *grid, u"进货单"_s);
        const Answer managed(u"报表选择"_s, [&] {
            {
                const Answer nameless(u"添加报表"_s, [] {
                    const Answer told(u"报表名称不允许为空，请正确填写报表名称!"_s);
                    press(u"Return"_s);
                    QTest::qWait(10);
                    press(u"Esc"_s);
                });
                press(u"Alt+A"_s);
            }
            {
                const Answer named(u"添加报表"_s, name(u"横版"_s));
                press(u"Alt+A"_s);
            }
            {
                const Answer named(u"添加报表"_s, name(u"竖版"_s));
                press(u"Alt+A"_s);
            }
            QCOMPARE(templatesOf(u"JHA"_s), u"JHA_横版.frf JHA_竖版.frf"_s);
            {
                const Answer renamed(u"修改报表名称"_s, name(u"窄版"_s)); // what it is called stands there, marked
                press(u"Alt+E"_s);
            }
            {
                const Answer kept(u"确定要删除:窄版吗？"_s, u"Return"_s); // 取消 is the default
                press(u"Alt+D"_s);
            }
            QCOMPARE(templatesOf(u"JHA"_s), u"JHA_横版.frf JHA_窄版.frf"_s);
            picture(qApp->activeModalWidget(), u"report-select"_s);
            press(u"Esc"_s);
        });
        report.design(&window);
    }

    // A new one is seen in the list where it was made.
    void namesTemplatesAsTheirList()
    {
        Report report(session, ReportCode{ u"XSA"_s, u"单据报表"_s, u"冷链运输%"_s });
        report.addRows(u"goods"_s, *grid, u"冷链单"_s);
        const Answer managed(u"报表选择"_s, [] {
            {
                const Answer named(u"添加报表"_s, [] {
                    type(u"横版"_s);
                    press(u"Return"_s);
                });
                press(u"Alt+A"_s);
            }
            press(u"Esc"_s);
        });
        report.design(&window);
        QCOMPARE(templatesOf(u"XSA"_s), u"XSA_冷链运输横版.frf"_s);
    }

    // A receipt that shows no rows is called as its template is.
    void designIsCalledAsItsTemplate()
    {
        const Answer designed(u"报表设计 - 收据"_s, [] { qApp->activeModalWidget()->close(); });
        const Answer managed(u"报表选择"_s, [] {
            {
                const Answer named(u"添加报表"_s, [] {
                    type(u"收据"_s);
                    press(u"Return"_s);
                });
                press(u"Alt+A"_s);
            }
            press(u"Return"_s);
        });
        Report(session, ReportCode{ u"CardValueManage"_s, u"基础信息"_s }).design(&window);
    }

    // Papers say what the shop lets them say: who prints them doesn't change that, from whatever list.
    void designedByWhoSetsUpTheShop()
    {
        Session cashier(session);
        cashier.setUser({});
        Report report(cashier, ReportCode{ u"JHA"_s, u"单据报表"_s });
        QVERIFY_THROWS_EXCEPTION(Refused, report.design(&window));
        const QString before = templatesOf(u"JHA"_s);
        const Answer chooses(u"报表选择"_s, [] {
            for (const QString &keys : { u"Alt+A"_s, u"Alt+E"_s, u"Alt+D"_s }) {
                const Answer refused(u"没有设计打印文件的权限"_s);
                press(keys);
            }
            press(u"Esc"_s);
        });
        QVERIFY(!report.preview(&window));
        QCOMPARE(templatesOf(u"JHA"_s), before);
    }

    // What the designer saves is what prints next.
    void designsAFile()
    {
        const ReportFolder place{ u"pos_set"_s, u"810mx"_s };
        QDir(dataFolder() + u"/pos_set"_s).removeRecursively();
        Report report(session, place);
        report.addRows(u"goods"_s, *grid, u"小票"_s);
        {
            const Answer designed(u"报表设计"_s, [] {
                const Answer told(u"报表已保存"_s);
                press(u"Ctrl+S"_s);
                qApp->activeModalWidget()->close();
            });
            report.design(&window);
        }
        QTRY_VERIFY(!shop.database().run(u"select from S_Logs where UserOperation = '修改 810mx_1'"_s).isEmpty());
        QVERIFY(QFile::exists(dataFolder() + u"/pos_set/810mx_1.frf"_s));
        const Answer seen(u"打印预览"_s, u"Alt+Q"_s);
        QVERIFY(report.preview(&window));
    }

    void exportsWhatTheGridShows_data()
    {
        QTest::addColumn<QString>("typed");
        QTest::addColumn<QString>("written");
        QTest::newRow("with its ending") << u"goods.XLSX"_s << u"goods.XLSX"_s;
        QTest::newRow("with another ending") << u"goods.txt"_s << u"goods.txt.xls"_s;
    }
    void exportsWhatTheGridShows()
    {
        QFETCH(QString, typed);
        QFETCH(QString, written);
        const QTemporaryDir folder;
        const Answer file(u"存为文件"_s, [&] {
            picture(qApp->activeModalWidget(), u"export"_s);
            qApp->focusWidget()->window()->findChild<QLineEdit *>(u"fileNameEdit"_s)->setText(folder.filePath(typed));
            press(u"Return"_s);
        });
        const Answer told(u"数据导出成功"_s, u"Esc"_s);
        exportGrid(session, *grid);
        QVERIFY(QFileInfo(folder.filePath(written)).size() > 1000);
    }

    void asksBeforeItReplacesAFile()
    {
        const QTemporaryDir folder;
        const QString old = folder.filePath(u"goods.xls"_s);
        QVERIFY(writeFile(old, "old"));
        const auto choose = [&] {
            qApp->focusWidget()
                ->window()
                ->findChild<QLineEdit *>(u"fileNameEdit"_s)
                ->setText(folder.filePath(u"goods"_s));
            press(u"Return"_s);
        };
        {
            const Answer file(u"存为文件"_s, choose);
            const Answer kept(u"文件已存在"_s);
            const Answer left(u"存为文件"_s, u"Esc"_s);
            exportGrid(session, *grid);
        }
        QCOMPARE(readFile(old), "old");
        const Answer file(u"存为文件"_s, choose);
        const Answer replaced(u"文件已存在"_s, u"Alt+Y"_s);
        const Answer told(u"数据导出成功"_s, u"Esc"_s);
        exportGrid(session, *grid);
        QVERIFY(QFileInfo(old).size() > 1000);
    }
};

QTEST_MAIN(ReportTest)
#include "ReportTest.moc"
