#include "client/documents/DocumentPrint.h"

#include "client/shell/Session.h"
#include "platform/data/IniFile.h"
#include "platform/reports/Pages.h"
#include "platform/reports/Printing.h"
#include "platform/widgets/Grid.h"
#include "platform/widgets/Look.h"
#include "tests/support/TestShop.h"

#include <QApplication>
#include <QStandardPaths>
#include <QTest>

using namespace Qt::StringLiterals;

// The templates that a new shop has, each filled with a document of its type.
class PrintedDocumentsTest : public QObject
{
    Q_OBJECT

private:
    TestShop shop;
    IniFile ini{ {} };
    Session session{ shop.database(), ini };

    // Every box says what it is, and every line is real goods with round numbers.
    void fill(OpenDocument &document)
    {
        const QHash<QString, QString> texts{ { u"djbh"_s, document.definition().prefix() + u"2612310008"_s },
            { u"dwmch"_s, u"澜川和润制药有限公司"_s }, { u"rq"_s, u"2026-12-31"_s }, { u"ywy"_s, u"陈志远"_s },
            { u"danwbh"_s, u"DW00012"_s }, { u"WarehouseAddress"_s, u"城东区建设路 18 号 3 号仓库"_s } };
        for (const Rows::Row box : document.definition().heads()) {
            const QString name = box.text(u"fieldname");
            if (document.head().has(name) && document.text(name).isEmpty() && box.integer(u"fieldwidth") > 0)
                document.head().set(name, texts.value(name, box.text(u"fldtype") == u"字符" ? u"样品"_s : u"0"_s));
        }
        document.head().set(u"djbh"_s, texts.value(u"djbh"_s));

        if (document.definition().hasLines())
            addLines(document);
        document.sumUp();
        document.storeHead();
    }

    void addLines(OpenDocument &document)
    {
        Dataset &lines = document.lines();
        const Rows stock = shop.database().run(u"select * from spkfk order by spbh limit 17"_s);
        for (const Rows::Row goods : stock) {
            lines.append();
            for (const Rows::Row column : document.definition().lines()) {
                const QString name = column.text(u"fieldname");
                if (column.text(u"fldtype") != u"字符")
                    lines.set(name, 12.5);
                else if (stock.has(name))
                    lines.set(name, goods.value(name));
            }
            const Values own{ { u"gzid"_s, document.id() }, { u"dj_sn"_s, lines.count() },
                { u"dj_sort"_s, lines.count() }, { u"pihao"_s, u"260811"_s }, { u"sxrq"_s, u"2028-08-31"_s } };
            for (const Values::Value &each : own)
                if (lines.has(each.name))
                    lines.set(each.name, each.value);
            lines.post();
        }
    }

    static void print(const QString &name, const QByteArray &text, const ReportData &data, const QString &lastText)
    {
        const PrintedReport printed = layOut(ReportTemplate::parse(text), data);
        if (const QString folder = qEnvironmentVariable("PICTURES"); !folder.isEmpty())
            writePdf(printed, folder + u"/print-"_s + name + u".pdf"_s);
        QCOMPARE(printed.problems.join(u'\n'), QString());
        const auto isLast = [&](const PrintedItem &item) { return item.text.endsWith(lastText); };
        QVERIFY(std::ranges::any_of(printed.pages.last().items, isLast));
    }

private slots:
    void initTestCase()
    {
        QStandardPaths::setTestModeEnabled(true);
        applyLook(*qApp);
        User user;
        user.name = u"陆子安"_s;
        user.department = u"采购部"_s;
        session.setUser(user);
    }

    void prints_data()
    {
        QTest::addColumn<QString>("type");
        QTest::addColumn<QByteArray>("text");
        for (const Rows::Row each : shop.database().run(
                 u"select ReportCode, ReportName, ReportData from S_Report join djlxfa on djlx = ReportCode "
                 "where djbs not in ('XSJ', 'JHJ') order by 1, 2"_s)) // settlements print from a window of their own
            QTest::addRow("%s %s", qPrintable(each.text(u"ReportCode")), qPrintable(each.text(u"ReportName")))
                << each.text(u"ReportCode") << each.value(u"ReportData").toByteArray();
    }
    void prints()
    {
        QFETCH(QString, type);
        QFETCH(QByteArray, text);
        const Definition definition(session, type);
        OpenDocument document(session, definition);
        document.beginFirst();
        fill(document);
        Grid grid;
        grid.setDataset(&document.lines());
        grid.setColumns(definition.columns());
        const Report report
            = documentReport(session, printed(document, definition.hasLines() ? &grid : nullptr), Templates::All);
        print(type, text, report.data,
            definition.hasLines() ? QString::number(document.lines().count()) : document.text(u"djbh"));
    }

    // The cold-chain sheet has the columns of the document, not what the goods have cost.
    void printsColdLines()
    {
        const Definition definition(session, u"220"_s);
        OpenDocument document(session, definition);
        document.beginFirst();
        addLines(document);
        Dataset &lines = document.lines();
        lines.eachRow([&] { lines.set(u"yp_zhucang", lines.currentRow() == 3 ? u"冷藏(2-8℃)"_s : u"常温(10-30℃)"_s); });
        lines.settle();
        Grid grid;
        grid.setDataset(&lines);
        grid.setColumns(definition.columns());
        const Report report = documentReport(session, printed(document, &grid), Templates::ColdChain);
        const RowSource &cold = report.data.sources.constFirst().rows;
        QCOMPARE(cold.count(), 1);
        QCOMPARE(cold.value(0, cold.column(u"spbh")), lines.valueAt(3, u"spbh"));
        QCOMPARE(cold.listed().column(u"chbje"), -1);
    }

    // Where goods travel there is a sheet for them; where there is none, a list doesn't stand for it.
    void hasColdSheets()
    {
        for (const Rows::Row each : shop.database().run(
                 u"select djlx, movement in ('receipt', 'issue', 'send', 'arrive') as travels from S_BillPosting "
                 "where partner in ('supplier', 'customer', 'store') and (movement <> 'none' or djlx = '110')"_s))
            QCOMPARE(hasColdSheet(session, Definition(session, each.text(u"djlx"))), each.value(u"travels").toBool());
        Report report(session, ReportCode{ u"110"_s, u"单据报表"_s, u"冷链运输%"_s });
        report.data.setRows(u"mx"_s, {}, u"采购订单"_s);
        QVERIFY_THROWS_EXCEPTION(Refused, report.preview(nullptr));
    }

    // A save puts the stored word in the place of the ticks; the sheet still says which box was ticked.
    void printsTicksOfSavedPartner()
    {
        const Definition definition(session, u"600"_s);
        OpenDocument document(session, definition);
        document.beginFirst();
        document.head().set(u"enterprisetype"_s, u"经营企业"_s);
        document.storeHead();
        QHash<QString, QString> texts;
        for (const PrintedDocument::Word &each : printed(document, nullptr).head)
            texts.insert(each.name, each.text);
        QCOMPARE(texts.value(u"enterprisetype"_s), u"否"_s);
        QCOMPARE(texts.value(u"jingyinqy"_s), u"是"_s);
    }

    // Those of the other windows, from the rows that these show.
    void printsLists_data()
    {
        QTest::addColumn<QString>("code");
        QTest::addColumn<QString>("rows");
        QTest::newRow("goods") << u"spkfk"_s << u"select * from spkfk order by spbh limit 17"_s;
        const QString counted = u"select g.spbh, g.spmch, g.shpgg, g.dw, t.* from %1 t right join "
                                "(select * from spkfk order by spbh limit 17) g using (spid)"_s;
        QTest::newRow("count sheet") << u"PanDian_New"_s << counted.arg(u"temp_PanDian_New_Records"_s);
        QTest::newRow("counted") << u"PanDian_Tally"_s << counted.arg(u"temp_PanDian_Tally_Records"_s);
    }
    void printsLists()
    {
        QFETCH(QString, code);
        QFETCH(QString, rows);
        ReportData data = Report(session, ReportCode{ code, {} }).data;
        data.setRows(u"rows"_s, RowSource::of(shop.database().run(rows)));
        for (const QString &name : { u"huowname#货位名称"_s, u"rq#日期"_s, u"djbh#单据编号"_s, u"bm#部门名称"_s,
                 u"bgy#保管员"_s, u"jwhCode#架位号编号"_s, u"jwhName#架位号名称"_s, u"username#操作员"_s })
            data.setVariable(u"单据变量"_s, name, u"样品"_s);
        const Rows templates = shop.database().run(
            u"select ReportName, ReportData from S_Report where ReportCode = :code and ReportName <> '商品列表'"_s,
            { { u"code"_s, code } });
        QVERIFY(!templates.isEmpty());
        for (const Rows::Row each : templates)
            print(code + u'-' + each.text(u"ReportName"), each.value(u"ReportData").toByteArray(), data, u"01010017"_s);
    }
};

QTEST_MAIN(PrintedDocumentsTest)
#include "PrintedDocumentsTest.moc"
