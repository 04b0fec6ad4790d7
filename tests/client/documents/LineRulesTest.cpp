#include "client/documents/LineRules.h"
#include "client/definitions/LineDates.h"
#include "platform/data/Errors.h"
#include "platform/data/Rounding.h"
#include "platform/data/Tax.h"
#include "tests/support/TestShop.h"

#include <QFile>
#include <QTest>

using namespace Qt::StringLiterals;

namespace {

// "shl 3, hshj 11.3"
Values valuesOf(const QString &text)
{
    Values values;
    for (const QString &each : text.split(u", "_s, Qt::SkipEmptyParts))
        values.set(each.section(u' ', 0, 0), each.section(u' ', 1).toDouble());
    return values;
}

QString textOf(const Values &values)
{
    QStringList texts;
    for (const Values::Value &each : values)
        texts += each.name + u' '
            + (each.value.typeId() == QMetaType::QString ? each.value.toString()
                                                         : QString::number(each.value.toDouble(), 'g', 8));
    return texts.join(u", "_s);
}

} // namespace

class LineRulesTest : public QObject
{
    Q_OBJECT

private slots:
    void whatFollows_data()
    {
        QTest::addColumn<Values>("kind");
        QTest::addColumn<QString>("line");
        QTest::addColumn<QString>("typed");
        QTest::addColumn<QString>("follows");
        const QString partner = u"partner"_s, movement = u"movement"_s, customer = u"customer"_s,
                      supplier = u"supplier"_s;
        const Values sale{ { partner, customer } }, purchase{ { partner, supplier } },
            delivery{ { partner, u"store"_s } }, inspection{ { partner, supplier }, { u"failed"_s, u"rejected"_s } },
            prescription{ { u"djlx"_s, u"812"_s } }, saleCorrected{ { partner, customer }, { movement, u"price"_s } },
            purchaseCorrected{ { partner, supplier }, { movement, u"price"_s } }, cost{ { movement, u"cost"_s } },
            move{ { movement, u"move"_s } }, points{ { movement, u"points"_s } }, inside;
        const auto row = [](const char *name, const Values &kind, const QString &line, const QString &typed,
                             const QString &follows) { QTest::newRow(name) << kind << line << typed << follows; };
        row("sale: quantity", sale, u"hshj 11.3, shlv 13"_s, u"shl 3"_s, u"hsje 33.9, je 30, she 3.9"_s);
        row("sale: price without tax", sale, u"shl 3, shlv 13"_s, u"dj 10"_s,
            u"je 30, hsje 33.9, she 3.9, hshj 11.3"_s);
        row("sale: amount", sale, u"shl 3, shlv 13"_s, u"je 30"_s, u"hsje 33.9, she 3.9, hshj 11.3, dj 10"_s);
        row("sale: amount with tax", sale, u"shl 3, shlv 13"_s, u"hsje 33.9"_s, u"je 30, hshj 11.3, she 3.9, dj 10"_s);
        row("half a cent", sale, u"hshj 0.125"_s, u"shl 1"_s, u"hsje 0.13, je 0.13, she 0"_s);
        row("half a cent back", sale, u"hshj 0.125"_s, u"shl -1"_s, u"hsje -0.13, je -0.13, she 0"_s);
        row("purchase: also at retail", purchase, u"hshj 2, lshj 3"_s, u"shl 4"_s, u"hsje 8, je 8, she 0, lshje 12"_s);
        row("prescription: quantity", prescription, u"hshj 11.3, shlv 13"_s, u"shl 3"_s,
            u"hsje 33.9, je 30, she 3.9"_s);
        row("inside: quantity", inside, u"dj 2.5, hsje 7"_s, u"shl 4"_s, u"je 10"_s);
        row("inside: price", inside, u"shl 4, shlv 13"_s, u"dj 2.5"_s, u"je 10"_s);
        row("inspection: rejected", inspection, u"dhshl 10, ddshl 50, hshj 2"_s, u"jshshl 2"_s,
            u"shl 8, gsp_check 部分不合格, hsje 16, je 16, she 0, lshje 0"_s);
        row("inspection: all rejected", inspection, u"dhshl 10, hshj 2"_s, u"jshshl 10"_s,
            u"shl 0, gsp_check 不合格, hsje 0, je 0, she 0, lshje 0"_s);
        row("arrival: rejected", purchase, u"ddshl 10, hshj 2"_s, u"jshshl 2"_s,
            u"shl 8, hsje 16, je 16, she 0, lshje 0"_s);
        row("arrival: not all that was ordered", purchase, u"ddshl 100, dhshl 100, hshj 2"_s, u"shl 60"_s,
            u"hsje 120, je 120, she 0, lshje 0, dhshl 60"_s);
        row("arrival: rejected of these", purchase, u"ddshl 100, dhshl 60, hshj 2"_s, u"jshshl 5"_s,
            u"shl 55, hsje 110, je 110, she 0, lshje 0"_s);
        row("arrival: nothing was ordered", purchase, u"shl 10, hshj 2"_s, u"jshshl 3"_s, QString());
        row("delivery: also at retail", delivery, u"dj 2, lshj 3"_s, u"shl 4"_s, u"je 8, lshje 12"_s);
        row("amount before the quantity", sale, u"hshj 8, shlv 13"_s, u"hsje 33.9"_s, u"je 30, hshj 0"_s);
        row("the quantity after it", sale, u"hsje 33.9, shlv 13"_s, u"shl 3"_s,
            u"hshj 11.3, dj 10, hsje 33.9, je 30, she 3.9"_s);
        row("agreed later, sale", saleCorrected, u"ndj 10, shl 5, shlv 13"_s, u"ydj 8"_s,
            u"dj 2, je 10, hsje 11.3, she 1.3, hshj 2.26, yhshj 9.04, ml 10"_s);
        row("the same with tax", saleCorrected, u"nhshj 11.3, shl 5, shlv 13"_s, u"yhshj 9.04"_s,
            u"hshj 2.26, dj 2, hsje 11.3, je 10, she 1.3, ydj 8, ml 11.3"_s);
        row("agreed later, purchase", purchaseCorrected, u"yhshj 9.04, shl 5, shlv 13"_s, u"nhshj 11.3"_s,
            u"hshj 2.26, dj 2, hsje 11.3, je 10, she 1.3, ndj 10, bukccb 10"_s);
        const QString bothPrices = u"yhshj 9.04, nhshj 11.3, ydj 8, ndj 10, shl 1, shlv 13"_s, // the new one came first
            differences = u"hshj 2.26, hsje 11.3, je 10, she 1.3, dj 2, "_s;
        row("agreed later, sale: quantity", saleCorrected, bothPrices, u"shl 5"_s, differences + u"ml 10"_s);
        row("agreed later, purchase: quantity", purchaseCorrected, bothPrices, u"shl 5"_s,
            differences + u"bukccb 10"_s);
        row("cost", cost, u"ychbdj 10, nchbdj 8.5, yhwje 40"_s, u"shl 4"_s, u"xpcje 34, dj 1.5, je 6, ml -6"_s);
        row("cost that was rounded", cost, u"ychbdj 3.33333, shl 300, yhwje 1000.14"_s, u"nchbdj 3.18333"_s,
            u"xpcje 955, dj 0.15, je 45.14, ml -45.14"_s);
        row("loss", inside, u"chbdj 2.5"_s, u"baosshl 3"_s, u"syje 7.5, ml -7.5"_s);
        row("surplus", inside, u"chbdj 2.5"_s, u"baoyshl 3"_s, u"syje -7.5, ml 7.5"_s);
        row("loss, no surplus", inside, u"chbdj 2.5, baosshl 3"_s, u"baoyshl 0"_s, u"syje 7.5, ml -7.5"_s);
        row("no loss, surplus", inside, u"chbdj 2.5, baoyshl 3"_s, u"baosshl 0"_s, u"syje -7.5, ml 7.5"_s);
        row("transfer", move, u"shl 3, chbdj 1"_s, u"dbdj 1.234567"_s, u"dbje 3.7, ml 0.7"_s);
        row("count", inside, u"zhmshl 5.2, zhmje 10.4, chbdj 2, lshj 3"_s, u"shpshl 5.1"_s,
            u"shpje 10.2, psshl 0.1, psje 0.2, shplsje 15.3, pdbz 是"_s);
        row("points: tax stays", points, u"shl 2, shlv 13, she 9"_s, u"hsje 22.6"_s, u"je 20, hshj 11.3, dj 10"_s);
        row("nothing", sale, u"shl 3"_s, u"koul 90"_s, QString());
    }
    void whatFollows()
    {
        QFETCH(Values, kind);
        QFETCH(QString, line);
        QFETCH(QString, typed);
        QFETCH(QString, follows);
        const Values known = valuesOf(line);
        const Values entry = valuesOf(typed);
        const Values::Value column = *entry.begin();
        QCOMPARE(textOf(followingFrom(LineKind(kind), column.name, column.value.toDouble(),
                     [&](const QString &name) { return known.value(name).toDouble(); })),
            follows);
    }

    void dates_data()
    {
        QTest::addColumn<DateForm>("form");
        QTest::addColumn<QString>("typed");
        QTest::addColumn<QString>("taken"); // or what is said
        const auto row = [](DateForm form, const QString &typed, const QString &taken) {
            QTest::addRow("%d %s", int(form), qPrintable(typed)) << form << typed << taken;
        };
        row(DateForm::Day, u"250630"_s, u"2025-06-30"_s);
        row(DateForm::Day, u"20250630"_s, u"2025-06-30"_s);
        row(DateForm::Day, u"2025/06/30"_s, u"2025-06-30"_s);
        row(DateForm::Day, u"2025-6-3"_s, u"2025-06-03"_s);
        row(DateForm::Day, u"25年6月30日"_s, u"2025-06-30"_s);
        row(DateForm::Day, u"2025-06"_s, u"有效期格式错误，例如：2026-12-31"_s);
        row(DateForm::Day, u"2025063x"_s, u"有效期里有非法字符，请重新输入"_s);
        row(DateForm::Day, u"20250632"_s, u"有效期日错误，不能大于31，请重新输入"_s);
        row(DateForm::Day, u"2025-02-30"_s, u"有效期没有这一天，请重新输入"_s);
        row(DateForm::Day, u"28010101"_s, u"有效期没有这一天，请重新输入"_s);
        row(DateForm::Month, u"2512"_s, u"2025-12"_s);
        row(DateForm::Month, u"202512"_s, u"2025-12"_s);
        row(DateForm::Month, u"280101"_s, u"2028-01-01"_s);
        row(DateForm::Month, u"20280230"_s, u"有效期没有这一天，请重新输入"_s);
        row(DateForm::Month, u"2025.12"_s, u"2025-12"_s);
        row(DateForm::Month, u"2025.6"_s, u"2025-06"_s);
        row(DateForm::Month, u"20251231"_s, u"2025-12-31"_s);
        row(DateForm::Month, u"202513"_s, u"有效期月份错误，不能大于12，请重新输入"_s);
        row(DateForm::Month, u"202500"_s, u"有效期月份错误，不能大于12，请重新输入"_s);
    }
    void dates()
    {
        QFETCH(DateForm, form);
        QFETCH(QString, typed);
        QFETCH(QString, taken);
        QString answer;
        try {
            answer = lineDate(typed, form).text;
        } catch (const Refused &refused) {
            answer = refused.text;
        }
        QCOMPARE(answer, taken);
    }

    void looseMonths()
    {
        for (const QString &text : { u"2506"_s, u"2025.6"_s, u"25/06"_s, u"2025-06-30"_s })
            QCOMPARE(looseMonth(text), u"2025-06"_s);
        QCOMPARE(looseMonth(u"280101"_s), u"2028-01-01"_s);
        QVERIFY_THROWS_EXCEPTION(Refused, looseMonth(u"202513"_s));
        QVERIFY_THROWS_EXCEPTION(Refused, looseMonth(u"256"_s));
    }

    // The database is held to the same.
    void taxAndExpiry()
    {
        QFile cases(TestShop::checkout(u"tests/database/rules.tsv"_s));
        QVERIFY(cases.open(QFile::ReadOnly));
        const QDate today(2026, 5, 10);
        const auto expiry = [&](const QString &value, int days) {
            const QString day = value == u"today" ? today.addDays(days).toString(Qt::ISODate)
                : value == u"month"               ? today.addDays(days).toString(u"yyyy-MM"_s)
                                                  : value;
            switch (expiryOf(lineDate(day, DateForm::Month).first, today, 0, 180)) {
            case Expiry::Over:
                return u"over"_s;
            case Expiry::Soon:
                return u"soon"_s;
            default:
                return u"good"_s;
            }
        };
        const QStringList lines = QString::fromUtf8(cases.readAll()).split(u'\n', Qt::SkipEmptyParts).sliced(1);
        QVERIFY(lines.size() > 10);
        for (const QString &line : lines) {
            const QStringList parts = line.split(u'\t');
            const double value = parts[1].toDouble(), rate = parts[2].toDouble();
            const QString got = parts[0] == u"net of tax" ? QString::number(rounded(netOfTax(value, rate)), 'f', 2)
                : parts[0] == u"with tax"                 ? QString::number(rounded(withTax(value, rate)), 'f', 2)
                                                          : expiry(parts[1], parts[2].toInt());
            QCOMPARE(parts[0] + u' ' + parts[1] + u": "_s + got, parts[0] + u' ' + parts[1] + u": "_s + parts[3]);
        }
    }

    void daysLeft()
    {
        const QDate today(2026, 5, 10);
        QVERIFY(expiryOf(today, today, 0, 180) == Expiry::Over);
        QVERIFY(expiryOf(today.addDays(180), today, 0, 180) == Expiry::Soon);
        QVERIFY(expiryOf(today.addDays(180), today, 0, 179) == Expiry::Good);
        QVERIFY(expiryOf(today.addDays(7), today, 7, 180) == Expiry::Over);
    }
};

QTEST_GUILESS_MAIN(LineRulesTest)
#include "LineRulesTest.moc"
