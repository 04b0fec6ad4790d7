/*
 * Holds the address, HTTP text and gzip helpers to fixed inputs and expected results. The address
 * rows carry their input as the row's own name, so the data function and its test only work as a
 * pair; the other tests keep their inputs inline. No state passes from one test to the next.
 */
#include "exchange/parcel/Utilities.h"
#include "exchange/parcel/Errors.h"

#include <QTest>

using namespace Qt::StringLiterals;

class UtilitiesTest : public QObject
{
    Q_OBJECT

private slots:
    void addresses_data();
    void addresses();
    void httpTexts();
    void gzip();
};

void UtilitiesTest::addresses_data()
{
    QTest::addColumn<bool>("valid");
    QTest::newRow("192.168.1.255") << true;
    QTest::newRow("1.2.3.999") << true;
    QTest::newRow("123.456") << true; // too few numbers don't matter
    QTest::newRow("0.0.0.0") << false;
    QTest::newRow("1.2.3") << false;
    QTest::newRow("256.1.1.1") << false;
    QTest::newRow("1.2.3.4.5") << false;
    QTest::newRow("1..2.3.4") << false;
    QTest::newRow("1234.1.1") << false;
    QTest::newRow("1.2.3.x") << false;
}

void UtilitiesTest::addresses()
{
    QFETCH(bool, valid);
    QCOMPARE(IsValidIP(QString::fromLatin1(QTest::currentDataTag())), valid);
}

void UtilitiesTest::httpTexts()
{
    const QByteArray headers = "HTTP/1.1 200 OK\r\nX-Content-Length: 1\r\nContent-Length: 42\r\nHost:a b";
    // The longer field name comes first with another value, so a search that matched anywhere in a
    // line would give 1 instead of 42. The last field has no line end and must still be found.
    QCOMPARE(HttpHeaderField("content-length:", headers), "42");
    QCOMPARE(HttpHeaderField("host:", headers), "a b");
    QCOMPARE(HttpHeaderField("missing:", headers), QByteArray());

    QCOMPARE(UrlEncode("a b~-", true), "a+b%7E%2D");
    QCOMPARE(UrlEncode("a +", false), "a%20%2B");
    QCOMPARE(GetIPFromName(u"127.0.0.1"_s), u"127.0.0.1"_s);
    QCOMPARE(GetIPFromName(u"no such name.invalid"_s), QString());
    QCOMPARE(SecondsToNow(QDateTime::currentDateTime().addSecs(-90)), 90);
}

void UtilitiesTest::gzip()
{
    const QByteArray packed = QByteArray::fromHex("1f8b08000000000002ff4b4c4a0600c241243503000000"); // abc
    QCOMPARE(GZDecompressStr({}), QByteArray());
    // A gzip trailer has eight bytes, so cutting nine also takes the last byte of the compressed
    // data.
    QVERIFY_THROWS_EXCEPTION(ParcelError, GZDecompressStr(packed.chopped(9)));
    QCOMPARE(GZDecompressStr(packed), "abc");
}

QTEST_GUILESS_MAIN(UtilitiesTest)
#include "UtilitiesTest.moc"
