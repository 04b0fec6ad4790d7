/*
 * Tries the database layer against a running PostgreSQL server. All tests but one share a single
 * shop with its connection and its notes table, so those that look at the notes empty the table
 * first and those that set a waiting hook take it away again. A second Database object plays
 * another user, who holds locks, sends notifications or ends the server process of the first. What
 * is stored afterwards shows whether a failed or interrupted piece of work was kept, taken back or
 * repeated.
 */
#include "platform/data/Database.h"
#include "tests/support/TestShop.h"

#include <QtTest>
#include <csignal>

using namespace Qt::StringLiterals;

class DatabaseTest : public QObject
{
    Q_OBJECT

private slots:
    void initTestCase();

    void findsNamesInStatements_data();
    void findsNamesInStatements();
    void keepsLongTexts();
    void tellsRefusalsFromFaults();
    void callsWithWhatIsDeclared();
    void needsWhatANewerProgramHasTakenAway();
    void innerFailureTakesBackOnlyTheInnerPart();
    void ignoredFailureIsNotCommitted();
    void lostConnection_data();
    void lostConnection();
    void holdsANameAlone();
    void secondCallWhileOneIsUnderWay();
    void cancelledStatement();
    void cancelledWithoutAnAnswer();
    void severalInOneTrip();
    void workWhileTheServerWorks();
    void refusedAtTheCommit();
    void recalledUntilSomebodyTells();
    void failureAside();
    void cutAside();
    void saysWhyItCannotConnect();

private:
    // Reads the column called "it" from the first row, so a statement passed here must name its
    // result that way and give at least one row.
    QString it(const QString &sql, const Values &values = {})
    {
        return database().run(sql, values).first().text(u"it");
    }
    Database &database() { return m_shop->database(); }
    QString process() { return it(u"select pg_backend_pid() as it"_s); }
    // Asking for the process number is itself a statement on the connection that is about to be
    // cut, so it also waits for whatever was sent there before.
    void cutConnection() { cut(process()); }
    void cut(const QString &process)
    {
        // Uses a connection of its own. The second argument makes the server wait up to five
        // seconds for the process to end, so the connection is really gone when this returns.
        Database(m_shop->connection())
            .run(u"select pg_terminate_backend(cast(:process as int), 5000)"_s, { { u"process"_s, process } });
    }

    // Has no answer as long as somebody else holds that name.
    const Query waitsForTill2{ u"insert into notes select 'late' "
                               "from pg_advisory_xact_lock(hashtextextended('till 2', 0))"_s };
    std::unique_ptr<TestShop> m_shop;
};

void DatabaseTest::initTestCase()
{
    m_shop = std::make_unique<TestShop>(u"template0"_s);
    // refuse_it inserts a row before it raises, so a test can see that the row is taken back. Its
    // error code RF001 is what turns a database error into Refused, with the message as text and
    // the detail as code.
    database().runScript(R"(
        create table notes (text text);
        create function refuse_it(why text) returns text language plpgsql as $$
        begin
            insert into notes values ('gone');
            raise exception using errcode = 'RF001', message = why, detail = '5';
        end $$;
        create function add_up(a numeric, b numeric default 1, out sum numeric, out twice numeric) language sql as
        'select a + b, 2 * (a + b)')");
}

void DatabaseTest::findsNamesInStatements_data()
{
    QTest::addColumn<QString>("sql");
    QTest::addColumn<QString>("expected");

    // The plus binds tighter than the joining bars: 2 + 0.5 gives 2.5, and the text 2 behind it
    // makes 2.52. One name thus serves as a number and as a text in the same statement.
    QTest::newRow("twice, as number and text") << u"select :n + 0.5 || :n as it"_s << u"2.52"_s;
    QTest::newRow("any case, Chinese") << u"select :N || :名称 as it"_s << u"2药'"_s;
    QTest::newRow("null") << u"select coalesce(:nothing, 'null') as it"_s << u"null"_s;
    // No :n in here is a name to fill in. The five pieces give :n, then ':n, then :n', then :n,
    // and last $$ :n with a blank before it, since the inner dollar signs don't end a text opened
    // with $a$.
    QTest::newRow("literals") << u"select ':n' || E'\\':n' || ':n''' || $$:n$$ || $a$ $$ :n$a$ as it"_s
                              << u":n':n:n':n $$ :n"_s;
    QTest::newRow("quoted name") << u"select x.\":n\" as it from (select :n as \":n\") x"_s << u"2"_s;
    QTest::newRow("comments") << u"select /* ':n */ :n as it -- it's :n"_s << u"2"_s;
    // A single colon between two bounds and a double one before a type are not names either. With
    // b = 3 the slice is {2,3}, and the real name at the end adds the 2.
    QTest::newRow("casts, slices") << u"select (array[1,2,3])[2:x.b]::text || :n::text as it from (select 3 as b) x"_s
                                   << u"{2,3}2"_s;
}

void DatabaseTest::findsNamesInStatements()
{
    QFETCH(QString, sql);
    QFETCH(QString, expected);
    // All rows get the same values, and one that the statement doesn't mention must do no harm.
    QCOMPARE(it(sql, { { u"n"_s, 2 }, { u"名称"_s, u"药'"_s }, { u"nothing"_s, {} }, { u"unused"_s, 1 } }), expected);
}

void DatabaseTest::keepsLongTexts()
{
    // Sixteen characters, repeated to 1.6 million, with what the COPY text format treats
    // specially: tab, line ends, backslash and the mark for null. The placeholders in the text
    // must stay text.
    const QString text = u"药\t\\.\n'\\N\r\"$1 :n "_s.repeated(100'000) + u'.';
    database().runScript("truncate notes");
    database().run(u"insert into notes values (:text)"_s, { { u"text"_s, text } });
    // Three rows join the one inserted above, which makes four. Null and the empty text must come
    // back as different things, and the names may be written in any case.
    database().copyIn(u"Notes"_s, { u"TEXT"_s }, { { text }, { QVariant() }, { u""_s } });
    const Rows rows = database().run(u"select text from notes"_s);
    QCOMPARE(rows.count(), 4);
    QVERIFY(rows.value(0, 0) == text && rows.value(1, 0) == text);
    QVERIFY(rows.isNull(2, 0) && !rows.isNull(3, 0));
}

void DatabaseTest::tellsRefusalsFromFaults()
{
    database().runScript("truncate notes");
    try {
        database().call(u"Refuse_It"_s, { { u"WHY"_s, u"库存不足"_s } });
        QFAIL("not refused");
    } catch (const Refused &refused) {
        QCOMPARE(refused.text, u"库存不足"_s);
        QCOMPARE(refused.code, u"5"_s);
    }
    // A fault carries a text for the user besides the server's own code; 22P02 is PostgreSQL's
    // code for a text that can't be read as the wanted type.
    try {
        it(u"select cast(:x as numeric) as it"_s, { { u"x"_s, u"十"_s } });
        QFAIL("no fault");
    } catch (const DatabaseFault &fault) {
        QCOMPARE(fault.text, u"输入的内容不是有效的数字或日期。"_s);
        QCOMPARE(fault.sqlState, u"22P02"_s);
    }
    // The row that refuse_it inserted went with its refusal, though no transaction was opened
    // here.
    QCOMPARE(it(u"select count(*) as it from notes"_s), u"0"_s);
}

// Also in a transaction, where the connection answers nothing more.
void DatabaseTest::needsWhatANewerProgramHasTakenAway()
{
    // A shop of its own, because renaming a function and changing the fingerprint would spoil the
    // shared one for other tests.
    TestShop shop;
    Database &database = shop.database();
    // Gives the text a user would see. The words passed to saying() come back unchanged as long as
    // the installed program is the expected one.
    const auto told = [&] {
        try {
            database.transaction([&] { database.call(u"next_number"_s, { { u"series"_s, u"CAO"_s } }); });
        } catch (const DatabaseFault &fault) {
            return fault.saying(u"语句有误"_s).text;
        }
        return QString();
    };
    database.expectProgram(database.installedProgram());
    database.runScript("alter function next_number rename to another_number");
    QCOMPARE(told(), u"语句有误"_s);
    // Only now does the fingerprint differ from the expected one, so the same missing function
    // leads to the request to restart the program.
    database.runScript("update installed_program set fingerprint = 'newer'");
    QVERIFY2(told().contains(u"请关闭程序后重新打开"), qPrintable(told()));
}

void DatabaseTest::callsWithWhatIsDeclared()
{
    // "other" is no parameter of the function and is left out of the call, while b falls back to
    // its default: 1.10 + 1 is 2.10, read as 2.1, and twice that is 4.2.
    const Rows answer = database().callDeclared(u"Add_Up"_s, { { u"A"_s, u"1.10"_s }, { u"other"_s, 7 } });
    QCOMPARE(answer.first().text(u"sum"), u"2.1"_s);
    QCOMPARE(answer.first().number(u"TWICE"), 4.2);
}

void DatabaseTest::innerFailureTakesBackOnlyTheInnerPart()
{
    database().runScript("truncate notes");
    database().transaction([&] {
        database().run(u"insert into notes values ('outer')"_s);
        // The refusal is caught inside the outer transaction, which must remain usable: the outer
        // row stays and a further inner part can still be added.
        QVERIFY_EXCEPTION_THROWN(database().transaction([&] {
            database().call(u"refuse_it"_s, { { u"why"_s, u""_s } });
        }),
            Refused);
        database().transaction([&] { database().run(u"insert into notes values ('inner')"_s); });
    });
    QCOMPARE(it(u"select string_agg(text, ' ') as it from notes"_s), u"outer inner"_s);
}

void DatabaseTest::ignoredFailureIsNotCommitted()
{
    database().runScript("truncate notes");
    // Swallows the fault, as careless calling code might. The transaction has to throw all the
    // same, or the caller would believe that the first row was saved.
    const auto save = [&] {
        database().run(u"insert into notes values ('half')"_s);
        QVERIFY_EXCEPTION_THROWN(database().run(u"select 1 / 0"_s), DatabaseFault);
    };
    QVERIFY_EXCEPTION_THROWN(database().transaction(save), DatabaseFault);
    QCOMPARE(it(u"select count(*) as it from notes"_s), u"0"_s);
}

void DatabaseTest::lostConnection_data()
{
    QTest::addColumn<bool>("whileSaving");
    QTest::addColumn<bool>("inStatement");
    QTest::addColumn<QString>("told");

    // Told is what the user must read. Nothing is said when the loss falls between two separate
    // statements, since then it is certain what was stored.
    QTest::newRow("idle") << false << false << QString();
    QTest::newRow("in a statement") << false << true << u"不能确定"_s;
    QTest::newRow("between two steps of a save") << true << false << u"没有保存"_s;
    QTest::newRow("in a step of a save") << true << true << u"没有保存"_s;
}

void DatabaseTest::lostConnection()
{
    QFETCH(bool, whileSaving);
    QFETCH(bool, inStatement);
    QFETCH(QString, told);
    database().runScript("truncate notes");
    const auto work = [&] {
        database().run(u"insert into notes values ('first')"_s);
        // Ending its own process makes the connection break while an answer is awaited; the other
        // branch breaks it when nothing is under way.
        if (inStatement)
            database().run(u"select pg_terminate_backend(pg_backend_pid())"_s);
        else
            cutConnection();
        database().run(u"insert into notes values ('second')"_s);
    };
    QString text;
    try {
        whileSaving ? database().transaction(work) : work();
    } catch (const ConnectionLost &lost) {
        text = lost.text;
    }
    QVERIFY2(told.isEmpty() ? text.isEmpty() : text.contains(told), qPrintable(text));
    // A save is taken back whole, which leaves 0. Outside a save, a loss in the statement throws
    // before the second insert and leaves 1; a loss between statements goes unnoticed and leaves
    // 2.
    QCOMPARE(it(u"select count(*) as it from notes"_s), whileSaving ? u"0"_s : inStatement ? u"1"_s : u"2"_s);
    // After each kind of loss the same object must be able to save again.
    database().transaction([&] { database().run(u"insert into notes values ('third')"_s); });
}

void DatabaseTest::holdsANameAlone()
{
    Database other(m_shop->connection());
    QVERIFY(database().hold(u"till 1"_s));
    QVERIFY(!other.hold(u"till 1"_s) && other.hold(u"till 2"_s));
    // The server frees the name when the session ends. The next statement connects again and must
    // also take the name back, or the other till could get it.
    cutConnection();
    database().run(u"select 1"_s);
    QVERIFY(!other.hold(u"till 1"_s));
    // This keeps the connection busy until the other side gives up "till 2". Letting go of "till
    // 1" has to return meanwhile and takes effect once the waiting statement is through, hence the
    // repeated try at the end.
    database().runAside(waitsForTill2);
    database().letGo(u"till 1"_s); // waits for no answer
    other.letGo(u"till 2"_s);
    QTRY_VERIFY(other.hold(u"till 1"_s));
}

void DatabaseTest::secondCallWhileOneIsUnderWay()
{
    bool refused = false;
    // Called while an answer is awaited. A statement from in here would get between the first one
    // and its answer, so it must be refused; true means keep waiting.
    database().whileWaiting = [&](int) {
        try {
            database().run(u"select 1"_s);
        } catch (const DatabaseFault &) {
            refused = true;
        }
        return true;
    };
    QCOMPARE(it(u"select 'mine' || pg_sleep(0.2) as it"_s), u"mine"_s);
    // The hook refers to a local variable and would outlive it on the shared connection.
    database().whileWaiting = {};
    QVERIFY(refused);
}

void DatabaseTest::cancelledStatement()
{
    database().runScript("truncate notes");
    // False asks for a cancel, so the statement is broken off once about 100 milliseconds have
    // passed instead of after twenty seconds.
    database().whileWaiting = [](int milliseconds) { return milliseconds < 100; };
    QElapsedTimer time;
    time.start();
    try {
        database().transaction([&] {
            database().run(u"insert into notes values ('gone')"_s);
            database().run(u"select pg_sleep(20)"_s);
        });
        QFAIL("not cancelled");
    } catch (const DatabaseFault &fault) {
        QCOMPARE(fault.text, u"操作已取消，没有作任何更改。"_s);
    }
    database().whileWaiting = {};
    QVERIFY(time.elapsed() < 20'000);
    // The insert before the cancelled statement is gone too, as the message promised.
    QCOMPARE(it(u"select count(*) as it from notes"_s), u"0"_s);
}

// A cable is out, say. Whoever cancels gets away from it within seconds.
void DatabaseTest::cancelledWithoutAnAnswer()
{
    const int server = process().toInt();
    // Freezes the server process after 100 milliseconds, so that it can't answer even the cancel.
    // kill gives 0 when it worked, which makes the hook return false; if it failed, waiting goes
    // on and the test fails. This needs the server on the same machine.
    database().whileWaiting = [&](int milliseconds) { return milliseconds < 100 || kill(server, SIGSTOP) != 0; };
    QElapsedTimer time;
    time.start();
    QVERIFY_EXCEPTION_THROWN(database().run(u"select pg_sleep(20)"_s), ConnectionLost);
    database().whileWaiting = {};
    // A stopped process can't end by itself, so it is let go on.
    kill(server, SIGCONT);
    QVERIFY(time.elapsed() < 20'000);
    QCOMPARE(it(u"select 'back' as it"_s), u"back"_s);
}

void DatabaseTest::severalInOneTrip()
{
    database().runScript("truncate notes");
    const Query note{ u"insert into notes values (:text)"_s, { { u"text"_s, u"药"_s } } },
        all{ u"select count(*) as it from notes"_s };
    const int before = database().roundTrips();
    // The third statement sees the two rows before it, so they run in order, yet all of them cost
    // one round trip.
    QCOMPARE(database().runTogether({ note, note, all }).last().first().integer(u"it"), 2);
    QCOMPARE(database().roundTrips(), before + 1);
    // Statements sent together stand or fall together: the note before the division is taken back,
    // and the count stays at 2.
    QVERIFY_EXCEPTION_THROWN(database().runTogether({ note, { u"select 1 / 0"_s }, note }), DatabaseFault);
    QCOMPARE(it(all.sql), u"2"_s);
}

void DatabaseTest::workWhileTheServerWorks()
{
    database().runScript("truncate notes");
    Database other(m_shop->connection());
    QVERIFY(other.hold(u"till 2"_s));
    // The statement can't finish before "till 2" is free, and only the work passed along frees it.
    // If that work ran after the answer, both would wait for ever.
    database().runTogether({ waitsForTill2 }, [&] { other.letGo(u"till 2"_s); });
    const int lost = database().lostAnswers();
    // This time the work breaks the rule against a second statement. The server still carries out
    // the first one, so its row counts while its answer is dropped and added to the lost ones.
    QVERIFY_EXCEPTION_THROWN(
        database().runTogether({ waitsForTill2 }, [&] { database().run(u"select 1"_s); }), DatabaseFault);
    QCOMPARE(database().lostAnswers(), lost + 1);
    QCOMPARE(it(u"select count(*) as it from notes"_s), u"2"_s);
}

void DatabaseTest::refusedAtTheCommit()
{
    // A deferred key is checked at the commit, so the insert itself succeeds and the error comes
    // after it. Both a single statement and a transaction must report it.
    database().run(u"create temp table once (n int primary key deferrable initially deferred)"_s);
    const QString twice = u"insert into once values (1), (1)"_s;
    QVERIFY_EXCEPTION_THROWN(database().run(twice), DatabaseFault);
    QVERIFY_EXCEPTION_THROWN(database().transaction([&] { database().run(twice); }), DatabaseFault);
    QCOMPARE(it(u"select count(*) as it from once"_s), u"0"_s);
}

void DatabaseTest::recalledUntilSomebodyTells()
{
    database().runScript("truncate notes");
    // The first call asks the server and later ones repeat the remembered answer, so a trip that
    // isn't made shows that memory was used.
    const auto count = [&] { return database().recall(u"select count(*) as it from notes"_s).first().integer(u"it"); };
    QCOMPARE(count(), 0);
    const int before = database().roundTrips();
    QCOMPARE(count(), 0);
    QCOMPARE(database().roundTrips(), before);
    const QString number = u"select cast(:n as integer) as it"_s;
    // Two of the three are the same question. However they are merged, each answer must stay in
    // its own place, so the last is 2.
    const QList<Rows> numbers = database().recallTogether(
        { { number, { { u"n"_s, 1 } } }, { number, { { u"n"_s, 1 } } }, { number, { { u"n"_s, 2 } } } });
    QCOMPARE(numbers.last().first().integer(u"it"), 2);
    // Inside the transaction the remembered 0 would be wrong, for its own insert must be seen. The
    // server delivers the notification only at the commit.
    database().transaction([&] {
        database().run(u"insert into notes values ('mine')"_s);
        QCOMPARE(count(), 1);
        database().run(u"select pg_notify('remembered', '')"_s);
    });
    QCOMPARE(count(), 1);
    Database other(m_shop->connection());
    // The notification from another connection arrives in its own time, so the count is asked for
    // repeatedly.
    other.runTogether({ { u"truncate notes"_s }, { u"select pg_notify('remembered', '')"_s } });
    QTRY_COMPARE(count(), 0);
    // Nobody is told of this row, so the remembered 0 would stay. After a lost connection
    // notifications may have been missed, and all that was remembered has to go.
    other.run(u"insert into notes values ('not told')"_s);
    cutConnection();
    database().run(u"select 1"_s); // so nobody knows what else was
    QCOMPARE(count(), 1);
}

void DatabaseTest::failureAside()
{
    database().runScript("truncate notes");
    QString failed;
    // Statements sent aside are not waited for and cost no trip of their own; the single trip
    // counted is that of the next ordinary statement. By then the failure has reached its own
    // handler and leaves that statement alone.
    const int before = database().roundTrips();
    database().runAside({ u"insert into notes values ('aside')"_s });
    database().runAside({ u"select 1 / 0"_s }, [&](const DatabaseFault &fault) { failed = fault.sqlState; });
    QCOMPARE(it(u"select text as it from notes"_s), u"aside"_s);
    QCOMPARE(failed, u"22012"_s);
    QCOMPARE(database().roundTrips(), before + 1);
    database().runAside({ u"insert into notes values ('last')"_s });
    // Copying has to deal with the answer still outstanding from the line before. One row is
    // copied, and with "aside" and "last" there are three.
    QCOMPARE(database().copyIn(u"notes"_s, { u"text"_s }, { { u"copied"_s } }), 1);
    QCOMPARE(it(u"select count(*) as it from notes"_s), u"3"_s);
}

// The connection is taken up again in silence only when nothing is uncertain.
void DatabaseTest::cutAside()
{
    Database other(m_shop->connection());
    other.runScript("truncate notes");
    // Taken beforehand, because asking for it later would also collect the answer of the statement
    // sent aside.
    QString process = this->process();
    database().runAside({ u"insert into notes values ('heard')"_s });
    QTRY_COMPARE(other.run(u"select from notes"_s).count(), 1);
    cut(process);
    QCOMPARE(it(u"select count(*) as it from notes"_s), u"1"_s);
    process = this->process();
    // The lock holds up the insert, so the process is cut while nobody can tell whether the row
    // will be stored. The next statement has to report that, and the one after it works again.
    other.transaction([&] {
        other.run(u"lock table notes"_s);
        database().runAside({ u"insert into notes values ('not heard')"_s });
        cut(process);
    });
    QVERIFY_THROWS_EXCEPTION(ConnectionLost, it(u"select count(*) as it from notes"_s));
    QCOMPARE(it(u"select count(*) as it from notes"_s), u"1"_s);
}

void DatabaseTest::saysWhyItCannotConnect()
{
    const auto told = [](const Connection &connection) {
        try {
            Database database(connection);
        } catch (const ConnectionLost &lost) {
            return lost.text;
        }
        return QString();
    };
    Connection wrong = m_shop->connection();
    wrong.database = u"nosuch"_s;
    QVERIFY(told(wrong).contains(u"\"nosuch\" does not exist"));
    // A limit of 0 makes the server turn this user away as one too many, though name and database
    // are right. Roles belong to the whole server and not to the test database, so it is dropped
    // below.
    database().run(u"create role crowd login connection limit 0"_s);
    Connection crowded = m_shop->connection();
    crowded.user = u"crowd"_s;
    QVERIFY2(told(crowded).contains(u"连接数已满"), qPrintable(told(crowded))); // the settings are right
    database().run(u"drop role crowd"_s);
    // Nothing is expected to listen on port 1, so the wrong database name no longer matters and
    // the text asks whether the server is switched on.
    wrong.port = 1;
    QVERIFY(told(wrong).contains(u"是否已开机"));
}

QTEST_GUILESS_MAIN(DatabaseTest)
#include "DatabaseTest.moc"
