#include "client/shell/GridLayouts.h"
#include "client/shell/RecordPicker.h"
#include "client/shell/Report.h"
#include "client/shell/Session.h"
#include "platform/data/IniFile.h"
#include "platform/widgets/Grid.h"
#include "platform/widgets/Look.h"
#include "tests/support/TestShop.h"
#include "tests/support/TestUser.h"

#include <QAction>
#include <QTest>

using namespace Qt::StringLiterals;

class GridLayoutsTest : public QObject
{
    Q_OBJECT

private:
    TestShop shop;
    IniFile ini{ {} };
    Session session{ shop.database(), ini };

    QStringList shownIn(const Grid &grid)
    {
        QStringList fields;
        for (const GridColumn &column : grid.columns())
            if (column.visible)
                fields += column.field.toLower();
        return fields;
    }

private slots:
    void initTestCase() { applyLook(*qApp); }

    // What one window stores, the next one shows, whatever store it is in.
    void keepsWhatTheUserArranged_data()
    {
        QTest::addColumn<KeptLayout::Store>("store");
        QTest::newRow("list") << KeptLayout::Lists;
        QTest::newRow("master list") << KeptLayout::MasterLists;
        QTest::newRow("scheme") << KeptLayout::Schemes;
        QTest::newRow("own columns") << KeptLayout::OwnColumns;
    }
    void keepsWhatTheUserArranged()
    {
        QFETCH(KeptLayout::Store, store);
        const KeptLayout layout{ store, u"test"_s, u"试验"_s };
        Dataset goods(shop.database());
        goods.open(u"select spid, spbh, spmch, lshj from spkfk limit 3"_s);
        Grid grid;
        grid.setDataset(&goods);
        grid.setColumns({ { .field = u"spmch"_s, .title = u"designed"_s, .width = 130 },
            { .field = u"lshj"_s, .title = u"designed"_s, .width = 66, .format = u"0.00"_s },
            { .field = u"spbh"_s, .title = u"designed"_s } });
        applyLayout(grid, session, layout);
        QCOMPARE(shownIn(grid), (QStringList{ u"spmch"_s, u"lshj"_s, u"spbh"_s })); // nothing stored yet
        {
            const Answer stored(u"网格字体宽度颜色大小保存完成"_s);
            grid.actions().constLast()->trigger();
        }

        Grid next;
        next.setDataset(&goods);
        next.setColumns(
            { { .field = u"spbh"_s }, { .field = u"lshj"_s, .format = u"0.00"_s }, { .field = u"spmch"_s } });
        applyLayout(next, session, layout);
        QCOMPARE(shownIn(next), (QStringList{ u"spmch"_s, u"lshj"_s, u"spbh"_s }));
        QCOMPARE(next.columns().at(0).title, u"商品名称"_s);
        QCOMPARE(next.columns().at(0).width, 130);
        QCOMPARE(next.columns().at(1).format, u"0.00"_s);
    }

    // What the window calls its columns outlives a kept width.
    void keepsGroupedTitles()
    {
        const KeptLayout layout{ KeptLayout::OwnColumns, u"grouped"_s };
        const QStringList titles{ u"入库|数量"_s, u"出库|数量"_s };
        for (int opened = 0; opened < 2; ++opened) {
            Grid grid;
            grid.setColumns(
                { { .field = u"rkshl"_s, .title = titles[0] }, { .field = u"chkshl"_s, .title = titles[1] } });
            applyLayout(grid, session, layout);
            keepLayout(grid, session, layout);
            QCOMPARE(grid.columns().at(0).title, titles[0]);
            QCOMPARE(grid.columns().at(1).title, titles[1]);
        }
    }

    // Neither a picker of goods nor their list takes a field out of the record dialog, or puts one in.
    void recordDialogOutlivesLayouts()
    {
        const auto dialog = [&] {
            return shop.database()
                .run(uR"(select string_agg(FieldName, ' ' order by TabSheetCode, RowID) as fields
                from S_TableFieldDisplayStyle where TableName = 'spkfk')"_s)
                .first()
                .text(u"fields");
        };
        const QString before = dialog();
        QVERIFY(before.contains(u"spmch"_s));
        for (const KeptLayout::Store store : { KeptLayout::Lists, KeptLayout::MasterLists }) {
            Dataset goods(shop.database());
            goods.open(u"select spbh, spmch, 1 as counted from spkfk limit 3"_s);
            Grid grid;
            grid.setDataset(&goods);
            const KeptLayout layout{ store, u"spkfk"_s };
            applyLayout(grid, session, layout);
            const Answer stored(u"网格字体宽度颜色大小保存完成"_s);
            storeLayout(grid, session, layout);
        }
        QCOMPARE(dialog(), before);
        QCOMPARE(shop.database()
                     .run(u"select distinct TableChineseName as t from S_GridColumnFieldWidthSet_Info "
                          "where TableName = 'spkfk'"_s)
                     .first()
                     .text(u"t"),
            u"商品信息管理"_s);
    }

    // An owner compares the figures of the books with the drawer.
    void saysWhatAmountsMean_data()
    {
        QTest::addColumn<QString>("columns");
        QTest::addColumn<QString>("note");
        QTest::newRow("sales") << u"chkshl=出库数量 xshe=销售额"_s << u"销售额不含税"_s;
        QTest::newRow("all amounts") << u"rkje=入库|金额 dj=出库|售价 xshje=出库|销售额 hwjcer=货位结存|余额 ml=毛利"_s
                                     << u"金额不含税"_s;
        QTest::newRow("stock beside prices")
            << u"kcje=库存金额 chbdj=成本单价 lshj=零售价 hshjj=含税进价"_s << u"库存金额、成本单价不含税"_s;
        QTest::newRow("pay") << u"BasePay=基本工资 SaleMoney=销售额 RealPay=实发工资"_s << u"销售额不含税"_s;
        QTest::newRow("as sold") << u"sshje=实收金额 chbje=成本金额 ml=毛利"_s
                                 << u"成本金额、毛利不含税，成本不含出库后的更正"_s;
        QTest::newRow("till") << u"dj=单价 sshje=实收金额 ml=毛利"_s << u"毛利不含税"_s;
        QTest::newRow("debts") << u"bqjf=采购金额 bqye=应付余额"_s << QString();
        QTest::newRow("said by the titles") << u"dj=不含税价 hsje=含税金额"_s << QString();
        QTest::newRow("beside the tax") << u"je=金额 she=税额 hsje=含税金额"_s << QString();
    }
    void saysWhatAmountsMean()
    {
        QFETCH(QString, columns);
        QFETCH(QString, note);
        QList<GridColumn> shown;
        for (const QString &column : columns.split(u' '))
            shown += { column.section(u'=', 0, 0), column.section(u'=', 1) };
        Dataset none(shop.database());
        none.open(u"select 1 as nothing"_s);
        Grid grid;
        grid.setDataset(&none);
        grid.setColumns(shown);
        applyLayout(grid, session, { KeptLayout::OwnColumns, u"taxed"_s });
        QCOMPARE(grid.remark(), note);
        Report report(session, ReportCode{ u"taxed"_s, {} });
        report.addRows(u"rows"_s, grid, u"表"_s, u"部门：零售部"_s);
        QCOMPARE(report.data.sources.constFirst().note, (u"部门：零售部　"_s + note).trimmed());
    }

    void pickerFindsAndRemembersItsColumns()
    {
        QWidget window;
        window.show();
        Dataset partners(shop.database());
        partners.open(u"select * from mchk where beactive = '是' order by danwbh"_s);
        const QString mnemonic = partners.textAt(3, u"zjm");
        const Answer chosen(u"选择往来单位"_s, [&] {
            picture(qApp->activeModalWidget(), u"picker"_s);
            type(mnemonic);
            press(u"Return"_s);
        });
        QVERIFY(pickRecord(&window, session, partners, u"Select_DanWei"_s, u"选择往来单位"_s));
        QCOMPARE(partners.text(u"zjm"), mnemonic);
    }
};

QTEST_MAIN(GridLayoutsTest)
#include "GridLayoutsTest.moc"
