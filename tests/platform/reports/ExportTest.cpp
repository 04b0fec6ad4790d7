/*
 * Writes the same two rows in each export format and reads the files back, as text, as XML, or
 * through Python where the format is a sheet. The rows are set up once and hold what is hard to
 * export: codes with leading zeros, texts that look like formulas, quotes, line breaks, a control
 * character and an empty value. Further tests look at the characters and glyphs of a PDF and at
 * what is left of an old file when an export breaks off.
 */
#include "platform/reports/Export.h"
#include "platform/data/Errors.h"
#include "platform/reports/BandPrinter.h"

#include <QFile>
#include <QGlyphRun>
#include <QProcess>
#include <QRawFont>
#include <QTemporaryDir>
#include <QTest>
#include <QTextLayout>
#include <QXmlStreamReader>

using namespace Qt::StringLiterals;

class ExportTest : public QObject
{
    Q_OBJECT

    QTemporaryDir folder;
    RowSource rows;

    // Gives an empty text if the file can't be opened. fromUtf8 drops a leading byte order mark,
    // so comparisons made with this result can't see it; marksTextsAsUnicode reads the raw bytes
    // for that.
    QString exported(const QString &name, ExportFormat format)
    {
        exportRows(folder.filePath(name), format, rows, u"价格/表"_s);
        QFile file(folder.filePath(name));
        return file.open(QIODevice::ReadOnly) ? QString::fromUtf8(file.readAll()) : QString();
    }

    // What another program reads there.
    static QString read(const QString &script, const QStringList &arguments)
    {
        // Errors of the script are added to its output, so a traceback shows up in the failed
        // comparison.
        QProcess python;
        python.start(u"/usr/bin/python3"_s, QStringList{ u"-c"_s, script } + arguments);
        python.waitForFinished();
        return QString::fromUtf8(python.readAllStandardOutput() + python.readAllStandardError());
    }

    // A file inside an Excel sheet, which is a zip archive.
    QString inside(const QString &sheet, const QString &part) const
    {
        return read(u"import sys, zipfile; sys.stdout.buffer.write(zipfile.ZipFile(sys.argv[1]).read(sys.argv[2]))"_s,
            { folder.filePath(sheet), part });
    }

private slots:
    void initTestCase()
    {
        // The columns come in the order of these values, which the indexes below rely on: 0 is
        // spbh and 3 is dj. The footers then give a count of 2 and a sum of 2.5 - 12.25 = -9.75.
        rows = RowSource::of(QList<Values>{
            { { u"spbh"_s, u"0001"_s }, { u"spmch"_s, u"=1+1"_s }, { u"memo"_s, u"a,\"b\"\n<c>"_s }, { u"dj"_s, 2.5 } },
            { { u"spbh"_s, u"-5"_s }, { u"spmch"_s, u"@甘草\u0001"_s }, { u"memo"_s, QVariant() },
                { u"dj"_s, -12.25 } } });
        rows.columns[0].title = u"编号"_s;
        rows.columns[0].footer = RowSource::Footer::Count;
        rows.columns[3].format = u"0.00"_s;
        rows.columns[3].footer = RowSource::Footer::Sum;
    }

    void writesCommaSeparatedTexts()
    {
        // Texts beginning with = or @ get an apostrophe, so a sheet doesn't calculate them, while
        // -5 is a plain number and gets none. Rows end in \r\n, but the break inside the quoted
        // memo stays \n.
        QCOMPARE(exported(u"a.csv"_s, ExportFormat::Csv),
            u"编号,spmch,memo,dj\r\n0001,'=1+1,\"a,\"\"b\"\"\n<c>\",2.50\r\n-5,'@甘草\u0001,,-12.25\r\n合计:2条,,,-9.75\r\n"_s);
    }

    // Sheets take a file without this mark for one in the system's code page.
    void marksTextsAsUnicode()
    {
        exported(u"b.csv"_s, ExportFormat::Csv);
        QFile file(folder.filePath(u"b.csv"_s));
        QVERIFY(file.open(QIODevice::ReadOnly) && file.read(3) == "\xEF\xBB\xBF");
    }

    void writesTexts()
    {
        // Here a break inside a value becomes a space, as nothing is quoted and the break would
        // split the row.
        QCOMPARE(exported(u"a.txt"_s, ExportFormat::Text).split(u"\r\n"_s).at(1), u"0001\t'=1+1\ta,\"b\" <c>\t2.50"_s);
    }

    void writesPages()
    {
        // The format @ marks 0001 as text, which keeps its zeros when a sheet opens the page.
        QVERIFY(
            exported(u"a.htm"_s, ExportFormat::Html)
                .contains(
                    u"<td sdnum=\"0;0;@\">0001</td><td>=1+1</td><td>a,&quot;b&quot;\n&lt;c&gt;</td><td class=\"number\">2.50</td>"_s));
    }

    void writesXmlThatCanBeRead()
    {
        QXmlStreamReader reader(exported(u"a.xml"_s, ExportFormat::Xml));
        QStringList values;
        while (!reader.atEnd())
            if (reader.readNext() == QXmlStreamReader::StartElement && reader.name() == u"value")
                values.append(reader.readElementText());
        QVERIFY2(!reader.hasError(), qPrintable(reader.errorString()));
        QCOMPARE(values.mid(0, 4), QStringList({ u"0001"_s, u"=1+1"_s, u"a,\"b\"\n<c>"_s, u"2.50"_s }));
        QCOMPARE(values.at(5), u"@甘草"_s);
    }

    // Numbers are numbers, codes keep their zeros, and nothing is a formula.
    void writesExcelSheets()
    {
        exported(u"a.xlsx"_s, ExportFormat::Excel);
        const QString sheet = inside(u"a.xlsx"_s, u"xl/worksheets/sheet1.xml"_s);
        QVERIFY2(sheet.contains(u"<t>0001</t>"_s) && sheet.contains(u"<t>=1+1</t>"_s), qPrintable(sheet));
        QVERIFY(sheet.contains(u"<v>2.5</v>"_s) && sheet.contains(u"<v>-9.75</v>"_s));
        // Formula cells would be written with this element.
        QVERIFY(!sheet.contains(u"<f>"_s));
        QVERIFY(inside(u"a.xlsx"_s, u"xl/workbook.xml"_s).contains(u"name=\"价格表\""_s));
    }

    // With texts that go over several records.
    void writesOldExcelSheets()
    {
        RowSource many = rows;
        many.count = [] { return 3000; };
        // Every fiftieth row gets a long text: row 50 has 2 × 9000 = 18000 characters. From row
        // 1000 on it would be 36000, and the script expects the first 32767, the most a cell can
        // hold.
        many.value = [this](int row, int column) {
            return column == 1 ? QVariant(QString::number(row).repeated(row % 50 == 0 ? 9000 : 1))
                               : rows.value(row % 2, column);
        };
        exportRows(folder.filePath(u"a.xls"_s), ExportFormat::Excel, many, u"价格/表"_s);
        // 3000 rows with the titles and the totals make 3002. Even rows repeat the first sample
        // row and odd ones the second, hence 0001 and -12.25.
        QCOMPARE(read(u"import sys, xlrd\n"
                      "sheet = xlrd.open_workbook(sys.argv[1]).sheet_by_index(0)\n"
                      "print(sheet.name, sheet.nrows, sheet.row_values(1)[0], sheet.row_values(2)[3])\n"
                      "print(all(sheet.cell_value(i + 1, 1) == (str(i) * (9000 if i % 50 == 0 else 1))[:32767]"
                      " for i in range(3000)), sheet.row_values(3001)[0])"_s,
                     { folder.filePath(u"a.xls"_s) }),
            u"价格表 3002 0001 -12.25\nTrue 合计:3000条\n"_s);
    }

    void writesPdf() { QVERIFY(exported(u"a.pdf"_s, ExportFormat::Pdf).startsWith(u"%PDF"_s)); }

    // People search a PDF for 胶囊 and for numbers: no other sign with the same look, no digits of another shape.
    void wordsInPdf()
    {
        exportRows(folder.filePath(u"words.pdf"_s), ExportFormat::Pdf, rows, u"胶囊"_s);
        QFile file(folder.filePath(u"words.pdf"_s));
        QVERIFY(file.open(QIODevice::ReadOnly));
        const QByteArray pdf = file.readAll().toUpper();
        // The PDF names the characters of its glyphs in hexadecimal, and 胶 is U+80F6. Upper case
        // makes the search independent of how the digits are written.
        QVERIFY(pdf.contains("<80F6>") && !pdf.contains("<3B35>"));

        const QFont font = fontOf({}, {});
        // Compares the glyphs after shaping with those the font has for the single characters.
        // They differ if the font replaces digits next to letters by other shapes.
        QTextLayout number(u"XSA00010007"_s, font);
        number.beginLayout();
        number.createLine();
        number.endLayout();
        QList<quint32> glyphs;
        for (const QGlyphRun &run : number.glyphRuns())
            glyphs += run.glyphIndexes();
        QCOMPARE(glyphs, QRawFont::fromFont(font).glyphIndexesForString(number.text()));
    }

    void keepsTheOldFileWhenItFails()
    {
        const QString file = folder.filePath(u"kept.csv"_s);
        exportRows(file, ExportFormat::Csv, rows);
        const qint64 size = QFile(file).size();
        // The callback throws in the middle of each export, the exception has to come through, and
        // the file of the first export has to keep its size whatever the format.
        for (const ExportFormat format : { ExportFormat::Csv, ExportFormat::Excel, ExportFormat::Pdf })
            QVERIFY_THROWS_EXCEPTION(Refused, exportRows(file, format, rows, {}, [](int, int) { throw Refused(); }));
        QCOMPARE(QFile(file).size(), size);
        try {
            exportRows(u"/nowhere/a.csv"_s, ExportFormat::Csv, rows);
            QFAIL("written nowhere");
        } catch (const Refused &refused) {
            QVERIFY(refused.text.contains(u"无法写入"_s));
        }
    }
};

QTEST_MAIN(ExportTest)
#include "ExportTest.moc"
