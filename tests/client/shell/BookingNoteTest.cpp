#include "client/shell/BookingNote.h"
#include "client/shell/Session.h"
#include "platform/data/IniFile.h"
#include "tests/support/TestShop.h"

#include <QTemporaryDir>
#include <QTest>

using namespace Qt::StringLiterals;

class BookingNoteTest : public QObject
{
    Q_OBJECT

    QTemporaryDir folder;
    TestShop shop;
    IniFile ini{ folder.filePath(u"Software_Set.ini"_s) };

private slots:
    void initTestCase() { qputenv("XDG_DATA_HOME", folder.path().toUtf8()); }

    // The second client of a computer does something with what it books, and dies. The next one is the first there.
    void died_data()
    {
        QTest::addColumn<QString>("work");
        QTest::addColumn<QString>("told");
        QTest::newRow("done") << u"select 1"_s << u"已经入账"_s;
        QTest::newRow("cut") << u"select pg_terminate_backend(pg_backend_pid())"_s << u"没有入账"_s;
        QTest::newRow("refused") << u"select refuse(1, 'no')"_s << QString();
    }
    void died()
    {
        QFETCH(QString, work);
        QFETCH(QString, told);
        {
            Database before(shop.connection()), database(shop.connection());
            const Session first(before, ini);
            Session session(database, ini);
            try {
                bookNoted(session, u"预付款 9.90 元"_s, [&] { database.run(work); });
            } catch (const std::exception &) {
            }
        }
        Session next(shop.database(), ini);
        const QString said = whatBecameOfBooking(next);
        QVERIFY2(told.isEmpty() ? said.isEmpty() : said.contains(told) && said.contains(u"9.90"), qPrintable(said));
        QCOMPARE(whatBecameOfBooking(next), QString());
        next.database().letGo(u"workstation "_s + next.clientId());
    }
};

QTEST_GUILESS_MAIN(BookingNoteTest)
#include "BookingNoteTest.moc"
