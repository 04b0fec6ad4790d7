/*
 * Checks how texts with expressions in brackets are read and printed. A template is built from the
 * text, the data and a scope, and collects its problems in a list; its text is then asked for with
 * the same scope. Both tables of cases share one set of data, built once before them, and a scope
 * that stands on the second row of the lines.
 */
#include "platform/reports/Expression.h"
#include "platform/reports/ReportData.h"

#include <QTest>
#include <numeric>

using namespace Qt::StringLiterals;

class ExpressionTest : public QObject
{
    Q_OBJECT

    ReportData data;
    ReportScope scope;

private slots:
    void initTestCase()
    {
        RowSource lines = RowSource::of(QList<Values>{
            { { u"spmch"_s, u"阿莫西林"_s }, { u"shl"_s, 10 }, { u"dj"_s, 2.5 }, { u"djbh"_s, u"行"_s } },
            { { u"spmch"_s, u"布洛芬"_s }, { u"shl"_s, 4 }, { u"dj"_s, 1.25 }, { u"djbh"_s, u"行"_s } },
            { { u"spmch"_s, u"甘草片"_s }, { u"shl"_s, QVariant() }, { u"dj"_s, 3 }, { u"djbh"_s, u"行"_s } } });
        lines.columns[1].title = u"数量(盒)"_s;
        data.setRows(u"lines"_s, lines);
        data.setRows(u"mast"_s, RowSource::of(QList<Values>{ { { u"rq"_s, u"2026-12-31"_s }, { u"行号"_s, 9 } } }));
        data.setVariable(u" 单据变量"_s, u"djbh#单据编号"_s, u"JHA001"_s);
        data.setVariable(u" 单据变量"_s, u"je#金额"_s, u"12.50"_s);
        data.valueOf
            = [](const QString &name) { return name == u"天气" ? std::optional<QVariant>(u"晴"_s) : std::nullopt; };
        // One place for each set of rows, lines before mast. Row 1 counts from 0, so the current
        // line is 布洛芬 with shl 4 and dj 1.25, while its printed number is 2.
        scope.places = { { .row = 1, .number = 2, .rows = { 0, 1, 2 }, .from = 0, .to = 3 },
            { .row = 0, .number = 1, .rows = { 0 }, .from = 0, .to = 1 } };
        scope.page = 2;
        scope.pages = 7;
    }

    void printsTexts_data()
    {
        QTest::addColumn<bool>("inRow");
        QTest::addColumn<QString>("text");
        QTest::addColumn<QString>("printed");
        const auto row = [](const QString &text, const QString &printed, bool inRow = true) {
            // The text goes in as an argument and not as the format, so a percent sign in it would
            // do no harm.
            QTest::addRow("%s", qPrintable(text)) << inRow << text << printed;
        };
        row(u"单号：[单据编号]"_s, u"单号：JHA001"_s);
        row(u"[djbh#单据编号]"_s, u"JHA001"_s);
        row(u"[djbh]"_s, u"行"_s); // the nearest wins
        row(u"[djbh]"_s, u"JHA001"_s, false);
        row(u"[lines.\"SPMCH\"] [lines.shl]"_s, u"布洛芬 4"_s);
        row(u"[数量(盒)]"_s, u"4"_s); // a title with signs in it
        row(u"[mast.rq]"_s, u"2026-12-31"_s);
        // 4 * 1.25 + 1 = 6.
        row(u"[shl * dj + 1]"_s, u"6"_s);
        row(u"[2 + 3 * (4 - 1) / 2 - -1]"_s, u"7.5"_s);
        row(u"[je + 1]"_s, u"13.5"_s); // numbers kept as text
        row(u"[spmch & ' ' & 5]"_s, u"布洛芬 5"_s);
        row(u"[dj / 0]"_s, u"0"_s);
        // Sums run over all three rows, not just the current one: 10 + 4 = 14, and 25 + 5 = 30.
        // The missing shl of the third row adds nothing, but the row is counted.
        row(u"[合计(shl)] [sum([lines.\"shl\"] * dj)] [计数()]"_s, u"14 30 3"_s);
        // The average leaves the missing value out: 14 / 2 = 7, not 14 / 3.
        row(u"[平均(shl)] [最小(dj)] [最大(dj)]"_s, u"7 1.25 3"_s);
        row(u"[如果(shl >= 4 且 非 (spmch = '甘草片'), '多', '少')]"_s, u"多"_s);
        row(u"[格式(dj, '0.0')] [舍入(dj, 1)]"_s, u"1.3 1.3"_s);
        // 行号 is the number of the current row, although mast has a column of that name with a 9 in
        // it.
        row(u"第[页码]/[总页数]页 [行号]"_s, u"第2/7页 2"_s);
        row(u"[天气]"_s, u"晴"_s);
        row(u"[[盒] 装"_s, u"[盒] 装"_s);
    }

    void printsTexts()
    {
        QFETCH(bool, inRow);
        QFETCH(QString, text);
        scope.inRow = inRow;
        QStringList problems;
        const TextTemplate read(text, {}, data, scope, problems);
        QCOMPARE(problems, QStringList());
        QTEST(read.text(scope), "printed");
    }

    void tellsWhatItCantRead_data()
    {
        QTest::addColumn<QString>("text");
        QTest::addColumn<QString>("problem");
        const auto row = [](const QString &text, const QString &problem) {
            // Cut to 40 characters, as the last text has a million.
            QTest::addRow("%s", qPrintable(text.first(qMin(text.size(), 40)))) << text << problem;
        };
        row(u"[spmc]"_s, u"[spmc]：没有这个字段或变量"_s);
        row(u"[other.spmch]"_s, u"没有这个字段或变量"_s);
        row(u"[(shl + 1]"_s, u"缺少“)”"_s);
        row(u"[shl +]"_s, u"没有写完"_s);
        row(u"[shl 5]"_s, u"“5”多余"_s);
        row(u"[平方(shl)]"_s, u"没有函数“平方”"_s);
        row(u"[如果(shl)]"_s, u"参数不够"_s);
        row(u"['abc]"_s, u"引号没有结束"_s);
        row(u"共 [shl 件"_s, u"缺少“]”"_s);
        // Brackets this deep and texts this long have to end in a message, not in an exhausted
        // stack.
        row(u'[' + u"("_s.repeated(5000) + u']', u"括号太多"_s);
        row(u'[' + u"1+"_s.repeated(500'000) + u"1]"_s, u"太长"_s);
    }

    void tellsWhatItCantRead()
    {
        QFETCH(QString, text);
        QFETCH(QString, problem);
        QStringList problems;
        TextTemplate(text, {}, data, scope, problems).text(scope);
        // One mistake gives one message, even after the text has been asked for as well.
        QCOMPARE(problems.size(), 1);
        QVERIFY2(problems.first().contains(problem), qPrintable(problems.first().right(200)));
    }
};

// Expressions need neither fonts nor windows, so a core application is enough.
QTEST_GUILESS_MAIN(ExpressionTest)
#include "ExpressionTest.moc"
