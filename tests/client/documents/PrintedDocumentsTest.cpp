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
            const Values own{ { u"gzid"_s, document.gzid() }, { u"dj_sn"_s, lines.count() },
                { u"dj_sort"_s, lines.count() }, { u"pihao"_s, u"260811"_s }, { u"sxrq"_s, u"2028-08-31"_s } };
            for (const Values::Value &each : own)
                if (lines.has(each.name))
                    lines.set(each.name, each.value);
            lines.post();
        }
        document.down_hsje_hz();
        document.SaveValue_tmp_dj_mast();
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
        for (const Rows::Row each :
            shop.database().run(
                u"select ReportCode, ReportName, ReportData from S_Report join djlxfa on djlx = ReportCode order by 1, 2"_s))
            QTest::addRow("%s %s", qPrintable(each.text(u"ReportCode")), qPrintable(each.text(u"ReportName")))
                << each.text(u"ReportCode") << each.value(u"ReportData").toByteArray();
    }
    void prints()
    {
        QFETCH(QString, type);
        QFETCH(QByteArray, text);
        const Definition definition(session, type);
        OpenDocument document(session, definition);
        document.Load_tmp_dj_mast();
        fill(document);
        Grid grid;
        grid.setDataset(&document.lines());
        grid.setColumns(definition.columns());
        const Report report = documentReport(document, grid, Templates::All);
        const PrintedReport printed = layOut(ReportTemplate::parse(text), report.data);
        if (const QString folder = qEnvironmentVariable("PICTURES"); !folder.isEmpty())
            writePdf(printed, folder + u"/print-"_s + type + u".pdf"_s);
        QCOMPARE(printed.problems.join(u'\n'), QString());
        const bool showsLastLine = std::ranges::any_of(printed.pages.last().items,
            [&](const PrintedItem &item) { return item.text == QString::number(document.lines().count()); });
        QVERIFY(showsLastLine);
    }
};

QTEST_MAIN(PrintedDocumentsTest)
#include "PrintedDocumentsTest.moc"
