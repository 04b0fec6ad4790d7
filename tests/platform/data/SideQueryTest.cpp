#include "platform/data/SideQuery.h"
#include "tests/support/TestShop.h"

#include <QElapsedTimer>
#include <QTest>

using namespace Qt::StringLiterals;

class SideQueryTest : public QObject
{
    Q_OBJECT

private:
    TestShop shop;

    int sleepers()
    {
        return shop.database()
            .run(u"select count(*) as n from pg_stat_activity where query like 'select pg_sleep%' and state = 'active' "
                 u"and datname = current_database()"_s)
            .first()
            .integer(u"n");
    }

private slots:
    void theLastQuestionCounts()
    {
        SideQuery side(shop.connection());
        QStringList answers;
        const auto take = [&](const Rows &rows) { answers += rows.first().text(u"said"); };
        side.ask(1, { u"select pg_sleep(60), 'old' as said"_s }, take);
        QTRY_COMPARE(sleepers(), 1);
        side.ask(1, { u"select :word ::text as said"_s, { { u"word"_s, u"new"_s } } }, take);
        side.ask(2, { u"select 'other' as said"_s }, take);
        QTRY_VERIFY(!side.isBusy());
        QCOMPARE(answers, (QStringList{ u"new"_s, u"other"_s }));

        side.ask(1, { u"select pg_sleep(60), 'old' as said"_s }, take);
        QTRY_COMPARE(sleepers(), 1);
        side.stop();
        QVERIFY(!side.isBusy());
        QTRY_COMPARE(sleepers(), 0);
        QCOMPARE(answers.size(), 2);
    }

    void itsEndWaitsForNothing()
    {
        auto side = std::make_unique<SideQuery>(shop.connection());
        side->ask(1, { u"select pg_sleep(60)"_s }, [](const Rows &) { QFAIL("nobody is there"); });
        QTRY_COMPARE(sleepers(), 1);
        QElapsedTimer time;
        time.start();
        side.reset();
        QVERIFY(time.elapsed() < 20'000);
        QTRY_COMPARE(sleepers(), 0);
    }

    void itWritesOnlyThroughAFunction()
    {
        shop.database().runScript(R"(
            create table heard (word text);
            create function hear(word text) returns void language sql as 'insert into heard values (word)';)");
        SideQuery side(shop.connection());
        int failed = 0;
        side.onFailed = [&](int, const std::exception_ptr &) { ++failed; };
        side.ask(1, { u"insert into heard values ('secretly') returning word"_s }, [](const Rows &) {});
        QTRY_VERIFY(!side.isBusy());
        QCOMPARE(failed, 1);

        QString heard;
        side.ask(1, { u"select string_agg(word, ' ') as words from heard"_s, {}, u"select hear('openly')"_s },
            [&](const Rows &rows) { heard = rows.first().text(u"words"); });
        QTRY_COMPARE(heard, u"openly"_s);
    }
};

QTEST_MAIN(SideQueryTest)
#include "SideQueryTest.moc"
