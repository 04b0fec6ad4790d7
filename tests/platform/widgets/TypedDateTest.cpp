#include "platform/widgets/TypedDate.h"

#include <QTest>

using namespace Qt::StringLiterals;

class TypedDateTest : public QObject
{
    Q_OBJECT

private slots:
    void dates_data();
    void dates();
    void times_data();
    void times();
};

void TypedDateTest::dates_data()
{
    QTest::addColumn<QString>("typed");
    QTest::addColumn<QString>("stored"); // "-": refused
    const QList<QPair<QString, QString>> cases{ { u"2026-12-31"_s, u"2026-12-31"_s },
        { u"20261231"_s, u"2026-12-31"_s }, { u"261231"_s, u"2026-12-31"_s }, { u"1231"_s, u"2026-12-31"_s },
        { u" 2026/1/5 "_s, u"2026-01-05"_s }, { u"2026.1.5"_s, u"2026-01-05"_s }, { u"26年1月5日"_s, u"2026-01-05"_s },
        { u"２０２６１２３１"_s, u"2026-12-31"_s }, { u"20240229"_s, u"2024-02-29"_s }, { u"20260229"_s, u"-"_s },
        { u"2026-13-01"_s, u"-"_s }, { u"28010101"_s, u"-"_s }, { u"abc"_s, u"-"_s }, { u"2026-12"_s, u"-"_s },
        { QString(), QString() } };
    for (const auto &[typed, stored] : cases)
        QTest::newRow(qPrintable(typed)) << typed << stored;
}

void TypedDateTest::dates()
{
    QFETCH(QString, typed);
    QFETCH(QString, stored);
    QCOMPARE(dateText(typed, QDate(2026, 6, 1)).value_or(u"-"_s), stored);
}

void TypedDateTest::times_data()
{
    QTest::addColumn<QString>("typed");
    QTest::addColumn<QString>("time");
    QTest::addColumn<QString>("dateTime");
    QTest::newRow("short") << u"930"_s << u"-"_s << u"-"_s;
    QTest::newRow("digits") << u"0930"_s << u"09:30:00"_s << u"2026-09-30 00:00:00"_s;
    QTest::newRow("signs") << u"9:30"_s << u"09:30:00"_s << u"-"_s;
    QTest::newRow("too late") << u"25:00"_s << u"-"_s << u"-"_s;
    QTest::newRow("both") << u"20261231 9:30:05"_s << u"-"_s << u"2026-12-31 09:30:05"_s;
    QTest::newRow("date only") << u"2026-12-31"_s << u"-"_s << u"2026-12-31 00:00:00"_s;
    QTest::newRow("nothing") << QString() << QString() << QString();
}

void TypedDateTest::times()
{
    QFETCH(QString, typed);
    QTEST(timeText(typed).value_or(u"-"_s), "time");
    QTEST(dateTimeText(typed, QDate(2026, 6, 1)).value_or(u"-"_s), "dateTime");
}

QTEST_APPLESS_MAIN(TypedDateTest)
#include "TypedDateTest.moc"
