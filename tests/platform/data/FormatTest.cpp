#include "platform/data/Format.h"

#include <QTest>

using namespace Qt::StringLiterals;

class FormatTest : public QObject
{
    Q_OBJECT

private slots:
    void showsValuesAsPeopleReadThem_data()
    {
        QTest::addColumn<QVariant>("value");
        QTest::addColumn<QString>("pattern");
        QTest::addColumn<QString>("shown");
        const auto row = [](const QVariant &value, const QString &pattern, const QString &shown) {
            QTest::addRow("%s as %s", qPrintable(value.toString()), qPrintable(pattern)) << value << pattern << shown;
        };
        row(1.005, u"0.00"_s, u"1.01"_s);
        row(-1.005, u"0.00"_s, u"-1.01"_s);
        row(-0.001, u"0.00"_s, u"0.00"_s);
        row(2.5, u"0.00##"_s, u"2.50"_s);
        row(2.12345, u"0.00##"_s, u"2.1235"_s);
        row(2.0, u"0.##"_s, u"2"_s);
        row(12345678.5, u"#,##0.00"_s, u"12,345,678.50"_s);
        row(-1234, u"#,##0"_s, u"-1,234"_s);
        row(7, u"0000"_s, u"0007"_s);
        row(3, u"￥0.00元"_s, u"￥3.00元"_s);
        row(0, u"0.00;-0.00;"_s, QString());
        row(-5, u"0.00;(0.00)"_s, u"(5.00)"_s);
        row(0.1 + 0.2, {}, u"0.3"_s);
        row(1e15, {}, u"1000000000000000"_s);
        row(u"12.5"_s, u"0.00"_s, u"12.50"_s);
        row(u"面议"_s, u"0.00"_s, u"面议"_s);
        row(u"银卡会员@huiytj2"_s, u"@"_s, u"银卡会员"_s);
        row(QVariant(), u"0.00"_s, QString());
        row(u"2026-12-31"_s, u"yyyy年M月d日"_s, u"2026年12月31日"_s);
        row(u"2026-12-31 17:05:09"_s, u"HH:mm"_s, u"17:05"_s);
        row(u"2028-03"_s, u"yyyy/MM"_s, u"2028/03"_s);
    }

    void showsValuesAsPeopleReadThem()
    {
        QFETCH(QVariant, value);
        QFETCH(QString, pattern);
        QTEST(formatted(value, pattern), "shown");
    }

    void knowsWhatPeopleCallANumber()
    {
        const QMap<QString, QString> numbers{ { u" 12.50 "_s, u"12.50"_s }, { u"-.5"_s, u"-.5"_s },
            { u"１２．５"_s, u"12.5"_s }, { u"12。5"_s, u"12.5"_s }, { u"1,234,567.8"_s, u"1234567.8"_s } };
        for (const auto &[typed, number] : numbers.asKeyValueRange())
            QCOMPARE(typedNumber(typed), number);
        for (const QString &typed :
            { u"nan"_s, u"-INF"_s, u"1e9"_s, u"0x1F"_s, u"12,5"_s, u"."_s, u"-"_s, QString(), QString(400, u'9') })
            QVERIFY2(typedNumber(typed).isNull(), qPrintable(typed));
    }
};

QTEST_GUILESS_MAIN(FormatTest)
#include "FormatTest.moc"
