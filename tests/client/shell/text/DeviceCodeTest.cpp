/*
 * Feeds scanned codes to deviceCode() and compares the dates, batch and serial number it reads and
 * the normalised text it keeps. The rows of read_data() differ in brackets, separators and order
 * of the parts; unseparated() covers a batch number whose end can't be told for certain.
 */
#include "client/shell/text/DeviceCode.h"

#include <QTest>

using namespace Qt::StringLiterals;

class DeviceCodeTest : public QObject
{
    Q_OBJECT

private slots:
    // However a scanner sends it, the same is read and kept; `|` stands for the separator.
    void read_data()
    {
        QTest::addColumn<QString>("scanned");
        QTest::addColumn<QString>("says"); // made, expires, batch, serial
        QTest::addColumn<QString>("kept"); // behind the product
        const auto row = [](const char *scanned, const char *says, const char *kept) {
            QTest::newRow(scanned) << QString::fromUtf8(scanned).replace(u'|', u'\x1d') << QString::fromUtf8(says)
                                   << QString::fromUtf8(kept);
        };
        // Four parts are joined by single spaces, so an empty one still leaves its space: no date
        // of making, hence the leading blank.
        row("(01)06955555555552(17)290101(10)260811(21)S3", " 2029-01-01 260811 S3", "(17)290101(10)260811(21)S3");
        row("010695555555555211260101172901011026081121S2", "2026-01-01 2029-01-01 260811 S2",
            "(11)260101(17)290101(10)260811(21)S2");
        // The prefix ]d2 is dropped, and day 00 means the month alone: 260100 reads 2026-01 but is
        // kept as 260100.
        row("]d20106955555555552112601001729010010260811|21S2", "2026-01 2029-01 260811 S2",
            "(11)260100(17)290100(10)260811(21)S2");
        row("010695555555555221S2|1020260521", "  20260521 S2", "(21)S2(10)20260521");
        row("0106955555555552|102021A1|21B1021", "  2021A1 B1021", "(10)2021A1(21)B1021");
        // Cutting at the first 21 would leave 20 as the batch; what follows 20210812 is 17 with a
        // date, so the cut is there.
        row("0106955555555552102021081217290101", " 2029-01-01 20210812 ", "(10)20210812(17)290101");
        row("010695555555555217290101(01)06955555555552(10)A,1", "  A,1 ", "(10)A，1");
        row("0106955555555552", "   ", "");
    }
    void read()
    {
        QFETCH(QString, scanned);
        const DeviceCode code = deviceCode(scanned);
        QCOMPARE(code.identifier, u"06955555555552"_s);
        QTEST((QStringList{ code.made, code.expires, code.batch, code.serial }.join(u' ')), "says");
        // Skips (01) and the product number.
        QTEST(code.text.sliced(4 + code.identifier.size()), "kept");
        QVERIFY(deviceCode(code.text).text == code.text);
    }

    // A batch number may look like one with a serial number behind it.
    void unseparated()
    {
        // Behind 10 stands 2026052101: either one batch, or batch 202605, then 21 and serial
        // number 01.
        const QString scanned = u"0106955555555552102026052101"_s;
        QCOMPARE(deviceCode(scanned).batchAndSerial(), u"202605/01"_s);
        QCOMPARE(deviceCode(scanned).unseparated, u"2026052101"_s);
        QCOMPARE(deviceCode(scanned, false).batchAndSerial(), u"2026052101"_s);
        QCOMPARE(deviceCode(scanned + u'\x1d').unseparated, QString()); // the scanner separates them
        QCOMPARE(deviceCode(u"06955555555552"_s).identifier, u"06955555555552"_s);
    }
};

QTEST_APPLESS_MAIN(DeviceCodeTest)
#include "DeviceCodeTest.moc"
