/*
 * Runs TRemoteUniDac against a TestNode whose plug-in is played by a lambda. A call packs its
 * arguments into an input parcel, which travels zipped in InParcelStream of the outer task, and
 * gets its output back in OutParcelStream. answer and input are the two ends of that path: the
 * first sets the output, the second unpacks what was sent last. The table in asksAndReads_data
 * covers single calls with their exact goods; the other tests cover errors, settings and what
 * takes several steps, such as pages, pending changes and merged tasks.
 */
#include "exchange/nodes/RemoteUniDac.h"
#include "exchange/parcel/Compression.h"
#include "exchange/parcel/HexCipher.h"
#include "tests/exchange/nodes/Tables.h"

#include <QTest>

using namespace Qt::StringLiterals;

using Call = std::function<bool(TRemoteUniDac &)>;

class RemoteUniDacTest : public QObject
{
    Q_OBJECT

private slots:
    void init();
    void cleanup();

    void asksAndReads_data();
    void asksAndReads();
    void callsThePlugin();
    void tellsWhatFailed_data();
    void tellsWhatFailed();
    void keepsItsSettings();
    void sendsChanges();
    void readsLargeResults();
    void stopsReadingWhenAsked();
    void readsSeveralResults();
    void writesSeveralTables();
    void mergesTasks();

private:
    // What the plug-in of the node answers.
    void answer(const TParcel &output)
    {
        // Copies the output into the lambda, since callers pass temporaries and the node answers
        // later.
        answer([=](const TParcel &) { return output; });
    }
    void answer(const std::function<TParcel(const TParcel &)> &plugin);
    TParcel input() const;

    std::unique_ptr<TestNode> node;
    std::unique_ptr<TUserConnection> connection;
    std::unique_ptr<TRemoteUniDac> db;
};

static TParcel inputOf(const TParcel &task)
{
    TParcel input;
    input.UnzipFromStream(task.GetBinaryGoods(u"InParcelStream"));
    return input;
}

void RemoteUniDacTest::init()
{
    node = std::make_unique<TestNode>();
    connection = std::make_unique<TUserConnection>();
    aim(*connection, node->ports);
    QVERIFY(connection->Connect());
    db = std::make_unique<TRemoteUniDac>();
    db->UserConn = connection.get();
    db->TargetNodeId = u"Node1"_s;
    db->TargetDatabaseId = u"shop"_s;
    db->DllPassword = u"pw"_s;
    // The login must not count among the tasks, because tests compare the whole list or expect it
    // empty.
    node->forget();
}

void RemoteUniDacTest::cleanup()
{
    db.reset();
    connection.reset();
    node.reset();
}

// Wraps the output of the plug-in for the node: ProcessResult only says that the plug-in was
// reached, while the success of the database work stands in the zipped inner parcel.
void RemoteUniDacTest::answer(const std::function<TParcel(const TParcel &)> &plugin)
{
    node->answerTasks([=](const TParcel &task) {
        return TParcel{ { u"ProcessResult"_s, true },
            { u"OutParcelStream"_s, zipped(plugin(inputOf(task)).SaveToStream()) } };
    });
}

// Shows the last request only, so it has to be read before db makes another call.
TParcel RemoteUniDacTest::input() const { return inputOf(node->lastTask().task); }

// The plug-in on the node reads these by name, type and place; no compiler tells when one changes.
void RemoteUniDacTest::asksAndReads_data()
{
    QTest::addColumn<Call>("call");
    QTest::addColumn<QString>("input");
    QTest::addColumn<TParcel>("output");
    QTest::addColumn<bool>("redirect");
    // Builds a row whose expected input starts with the task id; row 4, for example, expects
    // TaskId:6=4 DatabaseId:34=d. The last two arguments go through one call of arg, so a percent
    // sign inside the input is not taken for a place marker. Without input the space is left out
    // too.
    const auto row = [](int id, bool redirect, const QString &input, const Call &call, const TParcel &output = {}) {
        QTest::addRow("%d %s", id, qPrintable(input.section(u' ', 0, 0)))
            << call << u"TaskId:6=%1%2%3"_s.arg(id).arg(input.isEmpty() ? u""_s : u" "_s, input) << output << redirect;
    };
    const QString shop = u"DatabaseId:34=shop"_s;
    const QString time = u" TaskTimeout:6=30"_s;
    const QString bcd = u" EnableBCD:11=false EnableFMTBCD:11=false"_s;
    const QString unicode = u" IsUnicode:11=true"_s;
    const QString blob = shop + u" TableName:34=t BlobFieldName:34=f LocateCondition:34=c"_s;
    const ParcelTable rows = table({ 5 });
    const QString bytes = QString::fromUtf8(rows.bytes());

    row(1, false, {},
        [](auto &db) {
            ParcelTable t;
            return db.FetchDatabaseList(t) && t.count() == 1;
        },
        { { u"DatabaseList"_s, rows } });
    // The option list arrives encrypted and has to come out as a=1.
    row(2, false, u"DatabaseId:34=d"_s,
        [](auto &db) {
            TRemoteUniDac::DatabaseProperty p;
            return db.GetDatabaseProperty(u"d"_s, p) && p.ProviderName == u"P" && p.OptionList == u"a=1"
                && p.ObjActive == 3;
        },
        { { u"ProviderName"_s, u"P"_s }, { u"ObjActive"_s, 3 },
            { u"OptionList"_s, Encrypt("a=1", "qd83w)41ms_7e#pt") } });
    // RegisterDatabase takes the option list before the connect string, TestDatabase in the first
    // row 5 the other way round. The letters differ so that swapped arguments show.
    row(3, false, u"DatabaseId:34=d ProviderName:34=p ConnectString:34=c OptionListString:32=o"_s,
        [](auto &db) { return db.RegisterDatabase(u"d"_s, u"p"_s, u"o"_s, u"c"_s) && db.LastError().isEmpty(); });
    row(4, false, u"DatabaseId:34=d"_s, [](auto &db) { return db.UnregisterDatabase(u"d"_s); });
    row(5, false, u"ProviderName:34=p ConnectString:34=c OptionListString:32=o"_s,
        [](auto &db) { return db.TestDatabase(u"p"_s, u"c"_s, u"o"_s); });
    row(5, false,
        u"ProviderName:34=p Server:34=s Port:6=1 UserId:34=u Password:34=w Database:34=d OptionListString:32=o"_s,
        [](auto &db) {
            QString c;
            return db.TestDatabase(u"p"_s, u"s"_s, 1, u"u"_s, u"w"_s, u"d"_s, u"o"_s, c) && c == u"there";
        },
        { { u"ConnectString"_s, u"there"_s } });
    row(5, false, u"DatabaseId:34=d"_s, [](auto &db) { return db.TestDatabase(u"d"_s); });
    row(6, false, u"DatabaseId:34=d"_s, [](auto &db) { return db.CutAllConnections(u"d"_s); });
    row(7, true, shop + u" Sql:34=select 1"_s + time + bcd + unicode,
        [](auto &db) {
            ParcelTable t;
            return db.ReadDataset(u"select 1"_s, t) && t.count() == 1;
        },
        { { u"Dataset"_s, rows } });
    // The lines of SQL are joined with CR LF, and the parameters follow as the last goods; the row
    // before lacks them because it sets no ParamParcel.
    row(7, true,
        shop + u" Sql:34=a\r\n:b"_s + time + bcd + unicode + u" Parameters:41="_s
            + QString::fromUtf8(TParcel{ { u"b"_s, 1 } }.SaveToStream()),
        [](auto &db) {
            ParcelTable t;
            db.SQL = { u"a"_s, u":b"_s };
            db.ParamParcel = { { u"b"_s, 1 } };
            return db.ReadDataset(t);
        },
        { { u"Dataset"_s, rows } });
    // The second argument picks the task: true asks for a return value with task 8, false for the
    // number of affected records with task 14.
    row(8, true, shop + u" Sql:34=s"_s + time + bcd + unicode,
        [](auto &db) {
            QString v;
            return db.ExecuteSql(u"s"_s, true, v) && v == u"一";
        },
        { { u"ReturnValue"_s, u"一"_s } });
    row(9, true, shop + u" TableName:34=t"_s + time + bcd + unicode,
        [](auto &db) {
            ParcelTable t;
            return db.ReadTableHead(u"t"_s, t) && t.column(u"n") == 0;
        },
        { { u"TableHead"_s, rows } });
    row(14, true, shop + time + u" Sql:34=s"_s,
        [](auto &db) {
            QString v;
            db.ParamParcel = { { u"b"_s, 1 } };
            return db.ExecuteSql(u"s"_s, false, v) && v == u"7";
        },
        { { u"RecordsAffected"_s, 7 } });
    row(15, true, shop + time + u" BatchSQL:34=a\r\nb AutoEscaping:11=true"_s, [](auto &db) {
        return db.ExecuteBatchSql({ u"a"_s, u"b"_s }, true);
    });
    // The parcel goes both ways: it is sent with @a as 1 and holds 2 from the reply afterwards.
    row(16, true,
        shop + time + bcd + u" StoredProcName:34=p _HasResultDataset:11=false Parameters:41="_s
            + QString::fromUtf8(TParcel{ { u"@a"_s, 1 } }.SaveToStream()),
        [](auto &db) {
            TParcel p{ { u"@a"_s, 1 } };
            return db.ExecuteStoredProc(u"p"_s, p) && p.integer(u"@a") == 2;
        },
        { { u"Parameters"_s, TParcel{ { u"@a"_s, 2 } } } });
    row(17, true, blob + time,
        [](auto &db) {
            QByteArray c;
            return db.BlobFieldToStream(u"t"_s, u"f"_s, c, u"c"_s) && c == "x";
        },
        { { u"StreamData"_s, "x"_ba } });
    // Spelled Filename here but FileName in task 22; both spellings are part of the format and
    // must stay.
    row(18, false, blob + u" Filename:34=n"_s + time,
        [](auto &db) { return db.BlobFieldToFile(u"t"_s, u"f"_s, u"n"_s, u"c"_s); });
    row(19, true, blob + time,
        [](auto &db) {
            QString d;
            return db.GetBlobFieldMd5(u"t"_s, u"f"_s, d, u"c"_s) && d == u"m";
        },
        { { u"BlobMD5"_s, u"m"_s } });
    row(20, true, blob + time,
        [](auto &db) {
            QString d;
            return db.GetBlobFieldSha1(u"t"_s, u"f"_s, d, u"c"_s) && d == u"s";
        },
        { { u"BlobSha1"_s, u"s"_s } });
    // Writing takes the condition before the field name, reading takes it last; the goods keep one
    // order for both.
    row(21, true, blob + u" StreamData:41=x"_s + time,
        [](auto &db) { return db.StreamToBlobField("x", u"t"_s, u"c"_s, u"f"_s); });
    row(22, false, blob + u" FileName:34=n"_s + time,
        [](auto &db) { return db.FileToBlobField(u"n"_s, u"t"_s, u"c"_s, u"f"_s); });
    row(23, true, shop + u" TableName:34=t FieldName:34=f LocateCondition:34=c"_s + time,
        [](auto &db) { return db.ClearField(u"t"_s, u"f"_s, u"c"_s); });
    row(24, false, shop + u" SqlCommand:34=s DataFilename:34=n DataFormat:1=2"_s + time + bcd + unicode,
        [](auto &db) { return db.SaveToFile(u"s"_s, u"n"_s, 2); });
    row(25, false, shop + u" TableName:34=t DataFilename:34=n"_s + time + bcd,
        [](auto &db) { return db.LoadFromFile(u"n"_s, u"t"_s); });
    // A record given as a parcel is sent with IsCdsFormat false, one given as a table with true.
    // Values from the reply can be asked for afterwards; when it has no AutoIncFieldValue, as in
    // the next row, -1 comes back.
    row(26, true,
        shop + u" TableName:34=t IsCdsFormat:11=false"_s + time + bcd + u" RecordData:41="_s
            + QString::fromUtf8(TParcel{ { u"n"_s, 5 } }.SaveToStream()) + u" ReadAfterAppend:34=k"_s,
        [](auto &db) {
            return db.AppendRecord(u"t"_s, TParcel{ { u"n"_s, 5 } }, u"k"_s) && db.AutoIncFieldValue() == 8
                && db.AfterAppendValue() == u"K";
        },
        { { u"AutoIncFieldValue"_s, qint64(8) }, { u"AfterAppendValue"_s, u"K"_s } });
    row(26, true, shop + u" TableName:34=t IsCdsFormat:11=true"_s + time + bcd + u" RecordData:41="_s + bytes,
        [=](auto &db) { return db.AppendRecord(u"t"_s, rows) && db.AutoIncFieldValue() == -1; });
    row(27, true,
        shop + u" TableName:34=t FilterCondition:34=c IsCdsFormat:11=true"_s + time + bcd + u" RecordData:41="_s + bytes
            + u" IgnoreNull:11=true"_s,
        [=](auto &db) { return db.UpdateRecord(u"t"_s, u"c"_s, rows, true); });
    row(28, false, shop + u" TableName:34=t RemoveCondition:34=c"_s + time + bcd + u" Dataset:41="_s + bytes,
        [=](auto &db) { return db.WriteDataset(rows, u"t"_s, u"c"_s); });
    row(29, true,
        shop + u" TableName:34=t KeyFieldList:34=k FilterCondition:34=c"_s + time + bcd + u" Dataset:41="_s + bytes,
        [=](auto &db) { return db.UpdateDataset(rows, u"t"_s, u"c"_s, u"k"_s); });
    row(32, false,
        shop + u" TableName:34=t KeyFieldName:34=k FilterCondition:34=c FieldMask:34=m ConstList:34=l"_s + time + bcd,
        [](auto &db) {
            QString id;
            return db.GenerateId(u"t"_s, u"k"_s, id, u"l"_s, u"m"_s, u"c"_s) && id == u"9";
        },
        { { u"NewKeyFieldId"_s, u"9"_s } });
    row(33, false, shop + u" TableName:34=t KeyFieldName:34=k FilterCondition:34=c IdToFree:34=9"_s,
        [](auto &db) { return db.FreeUnusedId(u"t"_s, u"k"_s, u"9"_s, u"c"_s); });
    row(34, true, shop + u" SQLCommandList:34=a\r\nb"_s + time,
        [](auto &db) {
            bool e = false;
            return db.CheckValueExists({ u"a"_s, u"b"_s }, e) && e;
        },
        { { u"ValueExists"_s, true } });
    row(35, true, shop + u" TableName:34=t"_s,
        [](auto &db) {
            bool e = false;
            return db.TableExists(u"t"_s, e) && e;
        },
        { { u"TableExists"_s, true } });
    row(90, false, {},
        [](auto &db) {
            QString o;
            return db.FetchUnidacOptionList(o) && o == u"{}";
        },
        { { u"OptionListJson"_s, "{}"_ba } });
    // Must succeed although Successful is false, and still read both counts.
    row(99, true, {},
        [](auto &db) {
            int a = 0, u = 0;
            return db.GetEngineStatus(a, u) && a == 2 && u == 1;
        },
        { { u"AllParcelCount"_s, 2 }, { u"UnuseParcelCount"_s, 1 }, { u"Successful"_s, false } });
}

// Runs one row: sets the output, makes the call, then compares the goods that arrived. Successful
// is added as true unless the row brings its own, as task 99 does.
void RemoteUniDacTest::asksAndReads()
{
    QFETCH(Call, call);
    QFETCH(TParcel, output);
    QFETCH(bool, redirect);
    if (!output.has(u"Successful"))
        output.set(u"Successful"_s, true);
    answer(output);
    QVERIFY2(call(*db), qPrintable(db->LastError()));
    QTEST(goodsOf(input()), "input");
    // The line end is part of the match, since it tells application/parcel from
    // application/parcel_nr; the redirect column says which calls send the first.
    QCOMPARE(node->lastTask().head.contains("application/parcel\r\n"), redirect);
}

void RemoteUniDacTest::callsThePlugin()
{
    answer({ { u"Successful"_s, true }, { u"OptionListJson"_s, "[]"_ba } });
    QString options;
    QVERIFY(db->FetchUnidacDBOptionList(u"pg"_s, options));
    // TaskId comes behind DatabaseType here, unlike in the rows of asksAndReads_data.
    // PluginPassword carries an asterisk before the password that init set.
    QCOMPARE(goodsOf(input()), u"DatabaseType:34=pg TaskId:6=91"_s);
    const TParcel task = node->lastTask().task;
    QCOMPARE(goodsOf(task).section(u" InParcelStream:41="_s, 0, 0),
        u"TaskId:6=53 PluginId:32=*RemoteUniDac PluginPassword:32=*pw"_s);
}

// Each reply is judged on two paths with texts of their own: binary for a call that keeps to its
// node, balanced for one with redirect set. In the refused row only the balanced text adds code
// and reason, 12-why.
void RemoteUniDacTest::tellsWhatFailed_data()
{
    QTest::addColumn<TParcel>("reply");
    QTest::addColumn<QString>("binary"); // of a call that stays on its node
    QTest::addColumn<QString>("balanced");
    const auto output = [](const QByteArray &stream) {
        return TParcel{ { u"ProcessResult"_s, true }, { u"OutParcelStream"_s, stream } };
    };
    QTest::newRow("no goods") << TParcel() << u"No response data found."_s << u"No valid response data received."_s;
    QTest::newRow("refused") << TestNode::failure("12", "why") << u"Fails on remote processing calling."_s
                             << u"Fails on remote processing calling: 12-why"_s;
    QTest::newRow("bad output") << output("x") << u"Load return stream to parcel failed."_s
                                << u"Load return stream to parcel failed."_s;
    QTest::newRow("no output") << TParcel{ { u"ProcessResult"_s, true } } << QString()
                               << u"BalanceBinaryRPC fails with unknown error."_s;
    // Goodscount is the number of goods in the output of the plug-in, here Successful and
    // RemoteError.
    QTest::newRow("the database refused")
        << output(zipped(TParcel{ { u"Successful"_s, false }, { u"RemoteError"_s, u"no table"_s } }.SaveToStream()))
        << u"no table"_s << u"RemoteError: no table, Goodscount=2"_s;
}

// A fresh object has no error left from earlier. ReadDataset takes the balanced path and
// LoadFromFile the binary one; the first text must be read before the second call replaces it.
void RemoteUniDacTest::tellsWhatFailed()
{
    QFETCH(TParcel, reply);
    node->answerTasks([=](const TParcel &) { return reply; });
    TRemoteUniDac fresh;
    fresh.UserConn = connection.get();
    fresh.TargetNodeId = u"Node1"_s;
    fresh.TargetDatabaseId = u"shop"_s;
    ParcelTable rows;
    QVERIFY(!fresh.ReadDataset(u"select 1"_s, rows));
    QTEST(fresh.LastError(), "balanced");
    QVERIFY(!fresh.LoadFromFile(u"f"_s, u"t"_s));
    if (QTest::currentDataTag() != "no output"_ba)
        QTEST(fresh.LastError(), "binary");
}

void RemoteUniDacTest::keepsItsSettings()
{
    QString shown;
    // Catches the message instead of letting it be shown. The lambda refers to the local shown, so
    // the old handler has to be back before the function ends.
    const auto before = std::exchange(
        showMiddlewareMessage, [&](const QString &text, const QString &caption) { shown += caption + u": "_s + text; });
    // Both lie just outside 1 to 900: each brings the message and leaves the 30 in place.
    for (const int wrong : { 0, 901 })
        db->TaskTimeout = wrong;
    QCOMPARE(shown, u"Invalid: Invalid value! (Must be 1-900 seconds)"_s.repeated(2));
    QCOMPARE(db->TaskTimeout, 30);
    db->TaskTimeout = 900;
    QCOMPARE(db->TaskTimeout, 900);
    showMiddlewareMessage = before;

    // Apart from the blanks this is the password that init set, so the value stays as it was; a
    // new password keeps its blanks.
    db->DllPassword = u" pw "_s;
    QCOMPARE(db->DllPassword(), u"pw"_s);
    db->DllPassword = u" other "_s;
    QCOMPARE(db->DllPassword(), u" other "_s);

    db->TargetNodeId = u"  "_s;
    QVERIFY(!db->ExecuteCommand(u"x"_s));
    QString code;
    QString text;
    db->GetLastError(code, text);
    QCOMPARE(code + text, u"255System not ready to execute task."_s);
    // UserConn turns null by itself when the connection is destroyed, and calls then fail instead
    // of reaching into a dead object.
    connection.reset();
    QVERIFY(!db->UserConn);
    QVERIFY(!db->ExecuteCommand(u"x"_s));
}

void RemoteUniDacTest::sendsChanges()
{
    // Starting from 1, 2, 3: the first becomes 10, the 2 goes, 4 and 5 come, and the 5 goes again.
    // That leaves 10, 3, 4 and three changes, because a row added and removed before a commit
    // leaves no trace.
    ClientDataset rows(table({ 1, 2, 3 }));
    rows.set(0, u"N", 10);
    rows.remove(1);
    rows.append({ 4 });
    rows.append({ 5 });
    rows.remove(3);
    QCOMPARE(rows.ChangeCount(), 3);
    QCOMPARE(numbersIn(rows.rows()), QList({ 10, 3, 4 }));

    answer({ { u"Successful"_s, true } });
    QVERIFY(db->CommitCdsDelta(u"t"_s, u"n"_s, rows));
    const TParcel sent = input();
    QStringList changes;
    for (const auto row : sent.table(u"DeltaData"))
        changes += row.text(u"n") + u':' + row.text(u"UpdateStatus");
    // The removed row comes first with status 3. A changed row takes two entries, its old values
    // with 0 and its new ones with 1; an added row has status 2. The untouched 3 is not sent.
    QCOMPARE(changes, QStringList({ u"2:3"_s, u"1:0"_s, u"10:1"_s, u"4:2"_s }));
    QVERIFY(
        goodsOf(sent).startsWith(u"TaskId:6=36 DatabaseId:34=shop TableName:34=t KeyFieldList:34=n CommandTimeout:6=30 "
                                 "EnableBCD:11=false EnableFMTBCD:11=false MatchStrictly:11=false DeltaData:41="_s));
    // CommitCdsDelta leaves the changes pending even on success; CommitSqlDelta clears them, but
    // only when the node reports success, so a failed commit can be repeated.
    QCOMPARE(rows.ChangeCount(), 3);

    answer({ { u"Successful"_s, false } });
    QVERIFY(!db->CommitSqlDelta(u"select"_s, rows));
    QCOMPARE(rows.ChangeCount(), 3);
    answer({ { u"Successful"_s, true } });
    QVERIFY(db->CommitSqlDelta(u"select"_s, rows));
    QVERIFY(goodsOf(input()).startsWith(u"TaskId:6=30 DatabaseId:34=shop SqlCommand:34=select TaskTimeout:6=30 "
                                        "EnableBCD:11=false EnableFMTBCD:11=false DeltaData:41="_s));
    QCOMPARE(rows.ChangeCount(), 0);
    QCOMPARE(numbersIn(rows.rows()), QList({ 10, 3, 4 }));
}

// 250 records in pages of 100, from a session that the node counts.
static TParcel pageOf(const TParcel &input)
{
    // Task 10 opens the session and sets the count back to 0, so pages 0, 1 and 2 follow one
    // another and page 2 is marked as the last. The closing task 12 counts up as well, which does
    // not matter, as the next opening starts again.
    static std::atomic<int> next;
    if (input.integer(u"TaskId") == 10)
        next = 0;
    const int page = next++;
    return { { u"Successful"_s, true }, { u"PageData"_s, table({ page }) }, { u"EndOfPage"_s, page == 2 },
        { u"QuerySessionId"_s, qint64(5) }, { u"AllRecordCount"_s, 250 } };
}

void RemoteUniDacTest::readsLargeResults()
{
    answer(pageOf);
    QStringList progress;
    db->OnDatasetFetchProgress = [&](int all, int current) { progress += u"%1/%2"_s.arg(current).arg(all); };
    ParcelTable rows;
    QVERIFY(db->ReadLargeDataset(u"s"_s, 100, rows));
    QCOMPARE(numbersIn(rows), QList({ 0, 1, 2 }));
    QCOMPARE(progress, QStringList({ u"1/3"_s, u"2/3"_s, u"3/3"_s }));
    QStringList tasks;
    for (const TestNode::Request &request : node->tasks())
        tasks += goodsOf(inputOf(request.task));
    const QString next = u"TaskId:6=11 IsUnicode:11=true QuerySessionId:7=5"_s;
    // Opening sends the query and the page size; the two reads that follow quote the session id,
    // and task 12 closes the session even after the last page.
    QCOMPARE(tasks,
        QStringList(
            { u"TaskId:6=10 DatabaseId:34=shop Sql:34=s TaskTimeout:6=30 EnableBCD:11=false EnableFMTBCD:11=false "
              "PageSize:6=100 IsUnicode:11=true"_s,
                next, next, u"TaskId:6=12 QuerySessionId:7=5"_s }));

    QList<int> pages;
    db->OnPageDataArrive = [&](const ParcelTable &page) { pages += numbersIn(page); };
    QVERIFY(db->DownloadLargeDataset(u"s"_s, 100));
    QCOMPARE(pages, QList({ 0, 1, 2 }));
}

void RemoteUniDacTest::stopsReadingWhenAsked()
{
    answer(pageOf);
    // A cancel with nothing running must not stop the next read.
    db->ReadLargeCancel();
    ParcelTable rows;
    bool again = true;
    db->OnDatasetFetchProgress = [&](int, int current) {
        ParcelTable other;
        again = db->ReadLargeDataset(u"s"_s, 100, other);
        // The cancel at page 2 keeps the two pages already read, makes the call return false, and
        // still lets task 12 close the session.
        if (current == 2)
            db->ReadLargeCancel();
    };
    QVERIFY(!db->ReadLargeDataset(u"s"_s, 100, rows));
    QVERIFY(!again);
    QCOMPARE(numbersIn(rows), QList({ 0, 1 }));
    QCOMPARE(input().integer(u"TaskId"), 12);
}

void RemoteUniDacTest::readsSeveralResults()
{
    answer({ { u"Successful"_s, true }, { u"DatasetCount"_s, 2 }, { u"Dataset_1"_s, table({ 1 }) },
        { u"Dataset_2"_s, table({ 2 }) }, { u"Parameters"_s, TParcel{ { u"@out"_s, 3 } } } });
    ParcelTable rows;
    QVERIFY(db->ReadMultipleDatasets({ u"a"_s, u"b"_s }));
    QCOMPARE(goodsOf(input()),
        u"TaskId:6=13 DatabaseId:34=shop TaskTimeout:6=30 EnableBCD:11=false EnableFMTBCD:11=false BatchSQL:34=a\r\nb "
        "IsUnicode:11=true"_s);
    // The index starts at 0 while the goods are numbered from 1, so 1 means Dataset_2; 2 and -1
    // lie outside.
    QVERIFY(db->GetResultDataset(1, rows));
    QCOMPARE(numbersIn(rows), QList({ 2 }));
    QVERIFY(!db->GetResultDataset(2, rows) && !db->GetResultDataset(-1, rows));

    int count = 0;
    TParcel parameters;
    QVERIFY(db->ReadStoredProcDataset(u"p"_s, parameters, count));
    QCOMPARE(count, 2);
    QCOMPARE(parameters.integer(u"@out"), 3);
    QVERIFY(goodsOf(input()).contains(u"_HasResultDataset:11=true"));
    QVERIFY(db->GetStoredProcDataset(0, rows));

    // A count that the goods do not bear out must make the call fail. The datasets of the call
    // before are gone afterwards.
    answer({ { u"Successful"_s, true }, { u"DatasetCount"_s, 2'000'000'000 } });
    QVERIFY(!db->ReadStoredProcDataset(u"p"_s, parameters, count));
    QCOMPARE(db->LastError(), u"Get result datasets from parcel failed."_s);
    QVERIFY(!db->GetStoredProcDataset(0, rows));
}

void RemoteUniDacTest::writesSeveralTables()
{
    QVERIFY(db->AddWriteDataset(u"a"_s, u"delete"_s, table({ 1 })));
    QVERIFY(db->AddWriteDataset(u"b"_s, {}, table({ 2 })));
    answer({ { u"Successful"_s, true } });
    QVERIFY(db->WriteMultipleDatasets());
    const TParcel sent = input();
    QCOMPARE(sent.integer(u"TaskId"), 31);
    QCOMPARE(sent.integer(u"DatasetCount"), 2);
    // Numbering starts at 0 here, unlike Dataset_1 in the replies.
    QCOMPARE(sent.parcel(u"DatasetParcel_0").text(u"ClearSQL"), u"delete"_s);
    QCOMPARE(numbersIn(sent.parcel(u"DatasetParcel_1").table(u"DatasetBody")), QList({ 2 }));
}

void RemoteUniDacTest::mergesTasks()
{
    // Opens a session in which calls only collect their tasks: they return true, and nothing
    // reaches the node until a commit.
    db->BeginTrans();
    QCOMPARE(refusalOf([&] { db->BeginMergeTasks(); }), u"Unable do it while transaction or merging session active."_s);
    QVERIFY(db->ExecuteCommand(u"a"_s));
    QVERIFY(db->ClearField(u"t"_s, u"f"_s, u"c"_s));
    QVERIFY(node->tasks().isEmpty());

    // A refused commit keeps the session and its tasks, so the next commit sends the same two
    // again.
    answer({ { u"Successful"_s, false }, { u"RemoteError"_s, u"locked"_s } });
    QCOMPARE(refusalOf([&] { db->CommitTrans(); }), u"locked"_s);
    // The empty line in the middle is a value and stays; the line end after 2 opens no fourth
    // entry.
    answer({ { u"Successful"_s, true }, { u"RetValueList"_s, u"1\r\n\r\n2\r\n"_s }, { u"_Output_Count"_s, 1 },
        { u"Task1_Output"_s, TParcel{ { u"x"_s, 1 } } } });
    db->CommitMergeTasks();
    const TParcel sent = input();
    QVERIFY(goodsOf(sent).startsWith(u"TaskId:6=37 DatabaseId:34=shop TaskCount:6=2 BatchTasks:41="_s));
    QCOMPARE(sent.parcel(u"BatchTasks").parcel(u"Task1").text(u"Sql"), u"a"_s);
    QCOMPARE(sent.parcel(u"BatchTasks").parcel(u"Task2").integer(u"TaskId"), 23);
    QCOMPARE(db->RetValueList, QStringList({ u"1"_s, u""_s, u"2"_s }));
    QCOMPARE(db->OutputParcelCount(), 1);
    QCOMPARE(db->GetOutputParcel(0)->integer(u"x"), 1);
    QVERIFY(!db->GetOutputParcel(1) && !db->GetOutputParcel(-1));

    db->BeginMergeTasks();
    // 129 tasks are too many for one commit. After RollbackTrans a call goes to the node at once
    // again, as a task 14 of its own.
    for (int i = 0; i < 129; ++i)
        QVERIFY(db->ExecuteCommand(u"a"_s));
    QCOMPARE(refusalOf([&] { db->CommitMergeTasks(); }), u"Create input parcel fails."_s);
    db->RollbackTrans();
    QVERIFY(db->ExecuteCommand(u"a"_s));
    QCOMPARE(input().integer(u"TaskId"), 14);
    connection->Disconnect();
    QCOMPARE(refusalOf([&] { db->BeginMergeTasks(); }), u"System not ready to merge tasks."_s);
}

QTEST_GUILESS_MAIN(RemoteUniDacTest)
#include "RemoteUniDacTest.moc"
