/*
 * Checks the text form of report templates in both directions. A design written with text() must
 * come back equal from parse, and faulty text must be refused with a message that tells the line
 * and the word at fault. The error cases are rows of a table, each run through the same slot; the
 * last test feeds parse with bytes that aren't UTF-8.
 */
#include "platform/reports/Template.h"
#include "platform/data/Errors.h"

#include <QFile>
#include <QStringEncoder>
#include <QTest>

using namespace Qt::StringLiterals;

class TemplateTest : public QObject
{
    Q_OBJECT

private slots:
    void readsWhatItWrites()
    {
        ReportTemplate design;
        design.paper = { 5800, 0 };
        design.font = u"宋体"_s;
        // The text has quotes, a line break, a backslash, # and = in it, which the writer must
        // protect so that the reader doesn't take them for its own syntax.
        ReportItem text{
            .box = { 50, 0, 1234, 600 }, .text = u"名称 \"[spmch]\"\n# \\ 单价=[dj]"_s, .condition = u"[dj] > 0"_s
        };
        text.frame = Qt::LeftEdge | Qt::BottomEdge;
        text.across = Qt::AlignRight;
        text.ink = Qt::red;
        text.bold = true;
        const ReportItem line{ .kind = ReportItem::Kind::Line, .box = { 0, 0, 5200, 0 }, .lineWidth = 35 };
        // Between the two fields stands a wide blank, not an ordinary one.
        const ReportItem wide{ .text = u"[danwbh]　[dwmch]"_s };
        // The group and its end name the same field, as a group end without its head is refused.
        // Together the bands use attributes that are easily lost, such as across, newPage and by.
        design.bands = { { .kind = ReportBand::Kind::Group, .by = u"flmch"_s, .items = { text, wide } },
            { .kind = ReportBand::Kind::Data, .height = 450, .across = 3, .items = { line, text } },
            { .kind = ReportBand::Kind::GroupEnd, .by = u"flmch"_s, .newPage = true } };
        QCOMPARE(ReportTemplate::parse(design.text()), design);
        // Without quotes a wide blank must not end the value, or the second field would be read as
        // another attribute.
        QVERIFY(ReportTemplate::parse("report\ndata\ntext text=[danwbh]　[dwmch]").bands[0].items.first()
            == wide); // stored before
        // Empty input is no error but gives the default template.
        QCOMPARE(ReportTemplate::parse({}), ReportTemplate());
    }

    void saysWhereAnErrorIs_data()
    {
        QTest::addColumn<QString>("text");
        QTest::addColumn<QString>("message");
        QTest::newRow("word") << u"report\ndata\ntexx text=a"_s << u"第 3 行有错误：不认识“texx”"_s;
        QTest::newRow("attribute") << u"report\n\ndata heigth=5"_s << u"第 3 行有错误：不认识“heigth”"_s;
        QTest::newRow("value") << u"report\ndata\ntext box=1,2,a,4"_s << u"第 3 行有错误：“box”的值“1,2,a,4”不对"_s;
        // Messages are searched for the expected text, so a row may give just the part that
        // matters to it.
        QTest::newRow("negative") << u"report\ndata height=-5"_s << u"“height”的值“-5”不对"_s;
        QTest::newRow("equals") << u"report\ndata height 5"_s << u"第 2 行有错误：“height”后面缺少“=”"_s;
        QTest::newRow("quote") << u"report\ndata\ntext text=\"abc"_s << u"第 3 行有错误：引号没有结束"_s;
        QTest::newRow("no band") << u"report\ntext text=a"_s << u"第 2 行有错误：“text”前面没有版面段"_s;
        // Titles are refused when no data band follows them, even if another band does.
        QTest::newRow("titles alone") << u"report\ntitles\nfoot"_s << u"后面没有数据行"_s;
        QTest::newRow("totals first") << u"report\ntotals\ndata"_s << u"第 2 行有错误：合计行前面没有数据行"_s;
        QTest::newRow("group end") << u"report\ndata\ngroupend by=a"_s << u"第 3 行有错误：没有对应“a”的分组头"_s;
        QTest::newRow("another text") << u"你好"_s << u"第 1 行有错误：这不是报表模板"_s;
        QTest::newRow("old format") << u"\u0018\u0001Arial\u0000"_s << u"旧版软件的报表文件"_s;
    }

    void saysWhereAnErrorIs()
    {
        QFETCH(QString, text);
        QFETCH(QString, message);
        try {
            ReportTemplate::parse(text.toUtf8());
            // Reached when parse accepts the faulty text, which must fail the test as well.
            QFAIL("taken without a word");
        } catch (const Refused &refused) {
            QVERIFY2(refused.text.contains(message), qPrintable(refused.text));
        }
    }

    void readsTheSystemsCodePage()
    {
        // The encoder's result is converted here, while the temporary encoder still exists; with
        // auto it would be kept unconverted and refer to an encoder that is gone.
        const QByteArray text = QStringEncoder("GB18030")(u"report title=采购入库单"_s);
        QCOMPARE(ReportTemplate::parse(text).title, u"采购入库单"_s);
    }
};

QTEST_GUILESS_MAIN(TemplateTest)
#include "TemplateTest.moc"
