/*
 * Drives a TDBAccessor over a real TUserConnection against a TestNode, checking both the tasks the
 * node receives and what the accessor makes of its replies. The main table pairs a call with the
 * exact text of its task and runs twice, once with good replies and once with failing ones. The
 * remaining tests follow behaviour that spans several calls: parameters, delta commits, paged
 * reads and merged tasks. Each run gets its own node, connection and accessor, so replies,
 * callbacks and open sessions set by one test do not reach the next.
 */
#include "exchange/nodes/DbAccessor.h"
#include "exchange/parcel/Compression.h"
#include "tests/exchange/nodes/Tables.h"

#include <QTest>

using namespace Qt::StringLiterals;

using Call = std::function<bool(TDBAccessor &)>;

class DbAccessorTest : public QObject
{
    Q_OBJECT

private slots:
    void init();
    void cleanup();

    void asksAndReads_data();
    void asksAndReads();
    // Shares the table with asksAndReads, so a call added there is tested for its failures as
    // well. Each test fetches just the columns it needs.
    void tellsWhatFailed_data() { asksAndReads_data(); }
    void tellsWhatFailed();
    void sendsParameters();
    void refusesUnusableInput_data();
    void refusesUnusableInput();
    void tellsOfCommands();
    void commitsChanges();
    void readsPages();
    void readsAnEmptyResultAtOnce();
    void copiesIntoALocalTable();
    void mergesTasks();
    void throwsWhileMerging();
    void forgetsTheConnection();

private:
    QStringList tasks() const;

    // The accessor points to the connection without owning it. Declared in this order, the members
    // are also destroyed in the order that cleanup uses: accessor, connection, node.
    std::unique_ptr<TestNode> node;
    std::unique_ptr<TUserConnection> connection;
    std::unique_ptr<TDBAccessor> db;
};

// Zips a table the way the accessor does before sending. The tests use it both to foretell a task
// and to build a reply, so the two directions must keep the same format.
static QByteArray packed(const ParcelTable &rows) { return zipped(rows.bytes()); }

static QByteArray packed(const TParcel &parcel) { return zipped(parcel.SaveToStream()); }

// Builds a successful reply: ProcessResult first, then the goods the call is to read.
// tellsWhatFailed shows the contrast, where an entirely empty parcel counts as an invalid
// response.
static TParcel done(const QList<TParcel::Named> &goods = {})
{
    TParcel reply{ { u"ProcessResult"_s, true } };
    for (const TParcel::Named &each : goods)
        reply.set(each.name, each.value);
    return reply;
}

// Runs before each test function and again before each data row. The node comes first because the
// connection needs its ports. If connecting fails, QVERIFY leaves init and Qt Test does not run
// the test itself.
void DbAccessorTest::init()
{
    node = std::make_unique<TestNode>();
    connection = std::make_unique<TUserConnection>();
    aim(*connection, node->ports);
    QVERIFY(connection->Connect());
    db = std::make_unique<TDBAccessor>();
    db->UserConnection = connection.get();
    db->TargetNodeId = u"Node1"_s;
    db->TargetDatabaseId = u"shop"_s;
    // Several tests compare the whole list of tasks or expect it to be empty, so they must start
    // counting after the connection is made.
    node->forget();
}

// Takes things down in the reverse order of init, so that the accessor never outlives the
// connection it points to, nor the connection its node.
void DbAccessorTest::cleanup()
{
    db.reset();
    connection.reset();
    node.reset();
}

// Returns the tasks received so far as text, oldest first, so that a test can compare a whole
// conversation. Each good reads as name:type=value, as in PageSize:6=10.
QStringList DbAccessorTest::tasks() const
{
    QStringList all;
    for (const TestNode::Request &request : node->tasks())
        all += goodsOf(request.task);
    return all;
}

// Nodes of other makers read these tasks: each name, type and place is theirs, and no compiler tells when one changes.
// The codes: not ready, invalid reply, commit failed.
void DbAccessorTest::asksAndReads_data()
{
    QTest::addColumn<Call>("call");
    QTest::addColumn<QString>("goods");
    QTest::addColumn<TParcel>("reply");
    QTest::addColumn<bool>("redirect");
    QTest::addColumn<QStringList>("codes");
    // Puts the task id and database in front of the expected goods. The goods go in with the last
    // arg, so a percent sign within them is not taken for a place marker. They need at least nine
    // characters, since last(9) must not ask for more than there are.
    const auto row = [](int id, bool redirect, const QStringList &codes, const QString &goods, const Call &call,
                         const QList<TParcel::Named> &reply = {}) {
        QTest::addRow("%d %s", id, qPrintable(goods.last(9)))
            << call << u"TaskId:6=%1 DatabaseId:32=*shop %2"_s.arg(id).arg(goods) << done(reply) << redirect << codes;
    };
    // The rows set no options on the accessor, so these pieces also pin down the values it sends
    // by default. A changed default shows up in every row that uses the piece.
    const QString time = u" CommandTimeout:6=30"_s;
    const QString bcd = u" EnableBCD:11=false"_s;
    const QString level = u" IsolationLevel:6=4"_s;
    const QString ado = u" IsAdoFormat:11=true IsUnicode:11=true"_s;
    const QString blob = u"TableName:34=t BlobFieldName:34=f LocateCondition:34=c"_s;
    const ParcelTable rows = table({ 5 });
    // Zipped bytes are seldom valid UTF-8, and fromUtf8 replaces what it cannot read. The expected
    // text therefore matches only if goodsOf converts the bytes in the same way.
    const QString rowBytes = QString::fromUtf8(packed(rows));
    const TParcel record{ { u"n"_s, 5 } };
    const QString recordBytes = QString::fromUtf8(packed(record));

    // The reply holds a character outside ASCII, so the row also fails if text is narrowed on its
    // way back.
    row(54, true, { u"0205405"_s, u"0205407"_s, u"0205408"_s },
        u"SQLCommand:34=s HasResult:11=true"_s + time + bcd + level,
        [](auto &db) {
            QString v;
            return db.ExecuteSql(u"s"_s, true, v) && v == u"一";
        },
        { { u"ReturnValue"_s, u"一"_s } });
    // The statements travel as one string, joined by a carriage return and line feed: a and b
    // become a\r\nb. The second argument goes out as AutoEscaping.
    row(55, true, { u"0205505"_s, u"0205507"_s, u"0205508"_s },
        u"BatchSQLCommand:34=a\r\nb"_s + time + level + u" AutoEscaping:11=true"_s, [](auto &db) {
            return db.ExecuteBatchSql({ u"a"_s, u"b"_s }, true);
        });
    // Codes cannot be worked out from the task id: after 0205605 the rows of task 56 expect
    // 0206207 and 0206208, the same two as task 62. The parcel is both input and output, hence a
    // new copy of record in each call, as asksAndReads makes the call twice.
    row(56, true, { u"0205605"_s, u"0206207"_s, u"0206208"_s },
        u"StoredProcName:34=p Parameters:41="_s + recordBytes + time + bcd + level,
        [=](auto &db) {
            TParcel p = record;
            return db.ExecuteStoredProc(u"p"_s, p) && p.integer(u"@out") == 6;
        },
        { { u"Parameters"_s, packed(TParcel{ { u"@out"_s, 6 } }) } });
    // An empty parcel leaves Parameters out of the task altogether, and a reply without Parameters
    // still counts as success.
    row(56, true, { u"0205605"_s, u"0206207"_s, u"0206208"_s }, u"StoredProcName:34=p"_s + time + bcd + level,
        [](auto &db) {
            TParcel p;
            return db.ExecuteStoredProc(u"p"_s, p);
        });
    // Datasets count from 0 both in the reply and in GetStoredProcDataset: index 1 reads
    // ResultDataset_1, which holds 2, and index 2 is refused because the count is 2. Mind the
    // order of goods too, since EnableBCD comes before CommandTimeout here, unlike in the two rows
    // above.
    row(56, true, { u"0205605"_s, u"0206207"_s, u"0206208"_s },
        u"StoredProcName:34=p Parameters:41="_s + recordBytes + u" _HasResultDataset:11=true"_s + bcd + time + ado
            + level,
        [=](auto &db) {
            TParcel p = record;
            int count = 0;
            ParcelTable t;
            return db.ReadStoredProcDataset(u"p"_s, p, count) && count == 2 && db.GetStoredProcDataset(1, t)
                && numbersIn(t) == QList({ 2 }) && !db.GetStoredProcDataset(2, t);
        },
        { { u"DatasetCount"_s, 2 }, { u"ResultDataset_0"_s, packed(table({ 1 })) },
            { u"ResultDataset_1"_s, packed(table({ 2 })) } });
    // Tasks 57 to 60, which carry a DataFilename, and task 67 expect false for redirect: their
    // request does not use the plain application/parcel type even while load balancing is on.
    row(57, false, { u"0205705"_s, u"0205707"_s, u"0205708"_s }, blob + u" DataFilename:34=n"_s + level,
        [](auto &db) { return db.FileToBlobField(u"n"_s, u"t"_s, u"f"_s, u"c"_s); });
    row(58, false, { u"0205803"_s, u"0205805"_s, u"0205806"_s }, blob + u" DataFilename:34=n"_s + level,
        [](auto &db) { return db.BlobFieldToFile(u"t"_s, u"f"_s, u"c"_s, u"n"_s); });
    row(59, false, { u"0205903"_s, u"0205905"_s, u"0205906"_s },
        u"SqlCommand:34=s DataFilename:34=n DataFormat:6=2"_s + level,
        [](auto &db) { return db.SaveToFile(u"s"_s, u"n"_s, 2); });
    row(60, false, { u"0206005"_s, u"0206007"_s, u"0206008"_s }, u"TableName:34=t DataFilename:34=n"_s + bcd + level,
        [](auto &db) { return db.LoadFromFile(u"n"_s, u"t"_s); });
    row(61, true, { u"0206104"_s, u"0206105"_s, u"0206106"_s },
        u"SqlCommand:34=s"_s + bcd + u" IsAdoFormat:11=false IsUnicode:11=true"_s + level,
        [](auto &db) {
            ParcelTable t;
            return db.ReadDataset(u"s"_s, t) && t.count() == 1;
        },
        { { u"Dataset"_s, packed(rows) } });
    row(62, true, { u"0206205"_s, u"0206207"_s, u"0206208"_s },
        u"TableName:34=t Dataset:41="_s + rowBytes + u" Condition:34=c"_s + bcd + u" IsAdoFormat:11=false"_s + level,
        [=](auto &db) { return db.WriteDataset(rows, u"t"_s, u"c"_s); });
    // A condition of nothing but spaces counts as none, so the Condition good is missing from the
    // task instead of being sent blank.
    row(62, true, { u"0206205"_s, u"0206207"_s, u"0206208"_s },
        u"TableName:34=t Dataset:41="_s + rowBytes + bcd + u" IsAdoFormat:11=false"_s + level,
        [=](auto &db) { return db.WriteDataset(rows, u"t"_s, u"  "_s); });
    // The key passed as third argument asks for a value back, and the accessor keeps both results
    // of the reply for its getters: 8 and K.
    row(63, true, { u"0206305"_s, u"0206307"_s, u"0206308"_s },
        u"TableName:34=t RecordData:41="_s + recordBytes + bcd + level + u" ReadAfterAppend:34=k"_s,
        [=](auto &db) {
            return db.AppendRecord(u"t"_s, record, u"k"_s) && db.AutoIncFieldValue() == 8
                && db.AfterAppendValue() == u"K";
        },
        { { u"AutoIncFieldValue"_s, 8 }, { u"AfterAppendValue"_s, u"K"_s } });
    // Given a table instead of a parcel, the same method packs the whole table and adds
    // OldMethodFlag. A reply without AutoIncFieldValue reads as 0.
    row(63, true, { u"0206305"_s, u"0206307"_s, u"0206308"_s },
        u"TableName:34=t RecordData:41="_s + rowBytes + u" OldMethodFlag:11=true"_s + bcd + level,
        [=](auto &db) { return db.AppendRecord(u"t"_s, rows) && db.AutoIncFieldValue() == 0; });
    row(64, true, { u"0206405"_s, u"0206407"_s, u"0206408"_s },
        u"TableName:34=t FilterCondition:34=c RecordData:41="_s + recordBytes + bcd + level,
        [=](auto &db) { return db.UpdateRecord(u"t"_s, u"c"_s, record); });
    // The last argument adds IgnoreNull at the very end, behind IsolationLevel. The row above,
    // which sends a parcel, has neither this flag nor OldMethodFlag.
    row(64, true, { u"0206405"_s, u"0206407"_s, u"0206408"_s },
        u"TableName:34=t FilterCondition:34=c RecordData:41="_s + rowBytes + u" OldMethodFlag:11=true"_s + bcd + level
            + u" IgnoreNull:11=true"_s,
        [=](auto &db) { return db.UpdateRecord(u"t"_s, u"c"_s, rows, true); });
    row(65, true, { u"0206504"_s, u"0206505"_s, u"0206506"_s }, u"TableName:34=t"_s + bcd + ado + level,
        [](auto &db) {
            ParcelTable t;
            return db.ReadTableHead(u"t"_s, t) && t.column(u"n") == 0;
        },
        { { u"TableHead"_s, packed(rows) } });
    row(67, false, { u"0206704"_s, u"0206705"_s, u"0206706"_s },
        u"TableName:34=t KeyFieldName:34=k FilterCondition:34=c IdToFree:32=*9"_s,
        [](auto &db) { return db.FreeUnusedId(u"t"_s, u"k"_s, u"c"_s, u"9"_s); });
    row(81, true, { u"0208105"_s, u"0208107"_s, u"0208108"_s }, blob + level,
        [](auto &db) { return db.ClearBlobField(u"t"_s, u"f"_s, u"c"_s); });
    row(105, true, { u"0210503"_s, u"0210505"_s, u"0210506"_s }, blob + level,
        [](auto &db) {
            QByteArray c;
            return db.BlobFieldToStream(u"t"_s, u"f"_s, u"c"_s, c) && c == "x";
        },
        { { u"StreamData"_s, "x"_ba } });
    // Blob content goes out just as it is, and the row above reads it back the same way. Tables
    // and parcels, by contrast, are zipped in these rows.
    row(106, true, { u"0210605"_s, u"0210607"_s, u"0210608"_s }, blob + u" StreamData:41=x"_s + level,
        [](auto &db) { return db.StreamToBlobField("x", u"t"_s, u"f"_s, u"c"_s); });
    row(107, true, { u"0210705"_s, u"0210707"_s, u"0210708"_s }, u"SQLCommand:34=s"_s + time + bcd + level,
        [](auto &db) {
            int n = 0;
            return db.ExecuteCommand(u"s"_s, n) && n == 7;
        },
        { { u"RecordsAffected"_s, 7 } });
    row(108, true, { u"0210804"_s, u"0210805"_s, u"0210806"_s }, u"SqlCommand:34=s"_s + bcd + level,
        [](auto &db) {
            QString v;
            return db.ReadSimpleResult(u"s"_s, v) && v == u"v";
        },
        { { u"ReturnValue"_s, u"v"_s } });
    // The reply numbers its datasets from 1 while GetResultDataset counts from 0, so index 0 reads
    // Dataset_1. Stored procedures above use 0 on both sides; the two schemes must not be mixed
    // up.
    row(124, true, { u"0212405"_s, u"0212407"_s, u"0212408"_s },
        u"EnableBCD:11=false"_s + ado + u" SqlCommandList:34=a\r\nb"_s + level,
        [](auto &db) {
            ParcelTable t;
            return db.ReadMultipleDatasets({ u"a"_s, u"b"_s }) && db.GetResultDataset(0, t)
                && numbersIn(t) == QList({ 1 });
        },
        { { u"DatasetCount"_s, 1 }, { u"Dataset_1"_s, packed(table({ 1 })) } });
    // The digest is taken over from the reply as text and not checked for its form, which is why a
    // single letter will do.
    row(131, true, { u"0213103"_s, u"0213105"_s, u"0213106"_s }, blob + level,
        [](auto &db) {
            QString d;
            return db.GetBlobFieldMd5(u"t"_s, u"f"_s, u"c"_s, d) && d == u"m";
        },
        { { u"BlobMd5"_s, "m"_ba } });
    row(132, true, { u"0213203"_s, u"0213205"_s, u"0213206"_s }, blob + level,
        [](auto &db) {
            QString d;
            return db.GetBlobFieldSha1(u"t"_s, u"f"_s, u"c"_s, d) && d == u"s";
        },
        { { u"BlobSha1"_s, "s"_ba } });
    // The key list comes before the condition in the call but after it in the task.
    row(145, true, { u"0214505"_s, u"0214507"_s, u"0214508"_s },
        u"TableName:34=t Dataset:41="_s + rowBytes + u" Condition:34=c KeyFieldList:34=k"_s + bcd
            + u" IsAdoFormat:11=false"_s + level,
        [=](auto &db) { return db.UpdateDataset(rows, u"t"_s, u"k"_s, u"c"_s); });
    // The flag starts out false, so the row passes only if the answer was really read from the
    // reply.
    row(156, true, { u"0215605"_s, u"0215607"_s, u"0215608"_s }, u"SQLCommandList:34=a\r\nb"_s + time,
        [](auto &db) {
            bool e = false;
            return db.CheckValueExists({ u"a"_s, u"b"_s }, e) && e;
        },
        { { u"ValueExists"_s, true } });
    row(158, true, { u"0215805"_s, u"0215807"_s, u"0215808"_s }, u"TableName:34=t"_s + time,
        [](auto &db) {
            bool e = false;
            return db.TableExists(u"t"_s, e) && e;
        },
        { { u"TableExists"_s, true } });
}

// Makes each call twice. The first run, with load balancing as the accessor has it by default,
// checks results, goods and content type. The second turns it off, after which even the rows
// marked for redirect must use application/parcel_nr.
void DbAccessorTest::asksAndReads()
{
    QFETCH(Call, call);
    QFETCH(TParcel, reply);
    QFETCH(bool, redirect);
    node->answerTasks([=](const TParcel &) { return reply; });
    QVERIFY2(call(*db), qPrintable(db->LastError()));
    QTEST(goodsOf(node->lastTask().task), "goods");
    QCOMPARE(node->lastTask().head.contains("application/parcel\r\n"), redirect);
    db->EnableLoadBalance = false;
    QVERIFY(call(*db));
    QVERIFY(node->lastTask().head.contains("application/parcel_nr\r\n"));
}

// Takes one call through four failures, from a refusal by the node to a request that cannot be
// made.
void DbAccessorTest::tellsWhatFailed()
{
    QFETCH(Call, call);
    QFETCH(QStringList, codes);
    node->answerTasks([](const TParcel &) { return TestNode::failure("12", "why"); });
    QVERIFY(!call(*db));
    // The node's own code and reason are passed on without any of the call's codes. Reading
    // LastError also clears it, so the second read finds just the dash between two empty parts;
    // code that needs the text twice has to keep it.
    QCOMPARE(db->LastError(), u"12-why"_s);
    QCOMPARE(db->LastError(), u"-"_s);
    node->answerTasks([](const TParcel &) { return TParcel(); });
    QVERIFY(!call(*db));
    QCOMPARE(db->LastError(), codes[1] + u"-The response message is invalid."_s);
    node->mangleReplies([](const QByteArray &) { return "HTTP/1.1 404 no\r\nContent-Length: 0\r\n\r\n"_ba; });
    QVERIFY(!call(*db));
    QCOMPARE(db->LastError(), codes[2] + u"-Communication error on commit task."_s);
    // The node still mangles its replies at this point. Getting the not-ready code instead of the
    // communication error shows that the target is checked before the outcome of a request
    // matters.
    db->TargetDatabaseId = u" "_s;
    QVERIFY(!call(*db));
    QCOMPARE(db->LastError(), codes[0] + u"-System not ready to commit task."_s);
}

// Parameters serve one command. The first statement contains :a and takes them along; the second
// has no such marker and sends none, yet ParamParcel is empty after both.
void DbAccessorTest::sendsParameters()
{
    const TParcel values{ { u"a"_s, 1 } };
    db->ParamParcel = values;
    db->SQL = { u"x"_s, u":a"_s };
    QVERIFY(db->ExecuteCommand());
    QVERIFY(goodsOf(node->lastTask().task).endsWith(u" Parameters:41="_s + QString::fromUtf8(packed(values))));
    QVERIFY(db->ParamParcel.isEmpty());
    db->ParamParcel = values;
    QVERIFY(db->ExecuteCommand(u"x"_s));
    QVERIFY(!node->lastTask().task.has(u"Parameters"));
    QVERIFY(db->ParamParcel.isEmpty());
}

// Lists input that must be turned down before anything is sent. Calls that work on ids report
// invalid parameters, while the others use the not-ready message with their own code.
void DbAccessorTest::refusesUnusableInput_data()
{
    QTest::addColumn<Call>("call");
    QTest::addColumn<QString>("error");
    const QString notReady = u"-System not ready to commit task."_s;
    QTest::newRow("no mask") << Call([](auto &db) {
        QString id;
        return db.GenerateId(u"t"_s, u"k"_s, {}, u" "_s, {}, id);
    }) << u"0206601-Invalid parameters."_s;
    QTest::newRow("no id") << Call([](auto &db) { return db.FreeUnusedId(u"t"_s, u"k"_s, {}, {}); })
                           << u"0206701-Invalid parameters."_s;
    QTest::newRow("no table") << Call([](auto &db) {
        ParcelTable t;
        return db.ReadTableHead(u" "_s, t);
    }) << u"0206504"_s + notReady;
    // Appending takes exactly one record, so a table of two is refused as a whole instead of
    // having its first record written.
    QTest::newRow("two records") << Call([](auto &db) {
        return db.AppendRecord(u"t"_s, table({ 1, 2 }));
    }) << u"0206305"_s + notReady;
    QTest::newRow("no statements") << Call([](auto &db) { return db.ReadMultipleDatasets(); })
                                   << u"0212405"_s + notReady;
    QTest::newRow("nothing to write") << Call([](auto &db) { return db.WriteMultipleDatasets(); })
                                      << u"0212405"_s + notReady;
}

void DbAccessorTest::refusesUnusableInput()
{
    QFETCH(Call, call);
    QVERIFY(!call(*db));
    QTEST(db->LastError(), "error");
    // The error alone would not prove that the call stopped in time; an empty task list does.
    QVERIFY(node->tasks().isEmpty());
}

void DbAccessorTest::tellsOfCommands()
{
    QStringList heard;
    db->OnCommandSuccess = [&] { heard += u"success"_s; };
    db->OnCommandFail = [&] { heard += db->LastError(); };
    bool exists = false;
    QString value;
    QVERIFY(db->TableExists(u"t"_s, exists));
    QVERIFY(db->ReadSimpleResult(u"s"_s, value));
    node->answerTasks([](const TParcel &) { return TestNode::failure("1", "x"); });
    QVERIFY(!db->ExecuteCommand(u"s"_s));
    QVERIFY(!db->ClearBlobField(u"t"_s, u"f"_s, u"c"_s));
    db->TargetNodeId = u""_s;
    QVERIFY(!db->ExecuteCommand(u"s"_s));
    // Five calls leave two entries: one for the two successes and one for the three failures. Not
    // every call reports to the callbacks, so a listener cannot use them to count calls.
    QCOMPARE(heard, QStringList({ u"success"_s, u"1-x"_s }));

    // Answers with the mask it received plus a 7, so A## comes back as A##7 only if both
    // directions are encrypted and read properly. The key has to be set before the encrypted good
    // is put in.
    node->answerTasks([](const TParcel &task) {
        TParcel reply = done();
        reply.SetEncryptKey(TestNode::Key);
        reply.PutEncryptStringGoods(u"NewKeyFieldId"_s, task.GetEncryptStringGoods(u"FieldMask") + "7");
        return reply;
    });
    db->TargetNodeId = u"Node1"_s;
    QVERIFY(db->GenerateId(u"t"_s, u"k"_s, u"c"_s, u"A##"_s, u"l"_s, value));
    QCOMPARE(value, u"A##7"_s);
    QCOMPARE(goodsOf(node->lastTask().task),
        u"TaskId:6=66 DatabaseId:32=*shop TableName:34=t KeyFieldName:34=k FilterCondition:34=c FieldMask:32=*A## "
        "ConstList:32=*l EnableBCD:11=false"_s);
}

// Uses one dataset throughout, so each step builds on the rows and the cleared change log that the
// step before left behind.
void DbAccessorTest::commitsChanges()
{
    ClientDataset rows(table({ 1, 2 }));
    // Without changes there is nothing to commit: the call succeeds and the node hears nothing.
    QVERIFY(db->CommitCdsDelta(u"t"_s, u"n"_s, rows, true));
    QVERIFY(node->tasks().isEmpty());

    rows.append({ 3 });
    QVERIFY(db->CommitCdsDelta(u"t"_s, u"n"_s, rows, true));
    QVERIFY(!node->lastTask().task.has(u"ModifiedData"));
    // A successful commit empties the change log, so the next delta holds only what is changed
    // from here on.
    QCOMPARE(rows.ChangeCount(), 0);

    rows.set(1, u"n", 20);
    // The delta must be taken before the commit, which clears it. The rows are now 1, 20 and 3,
    // and ModifiedData is expected to hold just the changed record, 20.
    const QByteArray delta = packed(rows.Delta());
    QVERIFY(db->CommitStrictDelta(u"t"_s, u"n"_s, rows, true));
    QCOMPARE(goodsOf(node->lastTask().task),
        u"TaskId:6=68 DatabaseId:32=*shop TableName:34=t KeyFieldList:34=n DeltaData:41="_s + QString::fromUtf8(delta)
            + u" ModifiedData:41="_s + QString::fromUtf8(packed(table({ 20 })))
            + u" EnableBCD:11=false MatchStrictly:11=true IsolationLevel:6=4"_s);

    rows.remove(0);
    // When given a select statement instead of a table and its keys, the accessor sends the delta
    // unzipped, hence bytes here and not packed.
    const QByteArray plain = rows.Delta().bytes();
    QVERIFY(db->CommitCdsDelta(u"select"_s, rows));
    QCOMPARE(goodsOf(node->lastTask().task),
        u"TaskId:6=157 DatabaseId:32=*shop SQLCommand:34=select DeltaData:41="_s + QString::fromUtf8(plain)
            + u" EnableBCD:11=false IsolationLevel:6=4"_s);
    QCOMPARE(numbersIn(rows.rows()), QList({ 20, 3 }));

    // Each call only adds to a queue, and WriteMultipleDatasets then sends both tables in one
    // task, numbered from 0. Success empties the queue, so the call at the end has nothing to
    // write and fails.
    for (const int number : { 1, 2 })
        QVERIFY(db->AddWriteDataset(u"t"_s, u"clear"_s, table({ number })));
    QVERIFY(db->WriteMultipleDatasets());
    const TParcel sent = node->lastTask().task;
    QVERIFY(goodsOf(sent).startsWith(u"TaskId:6=125 DatabaseId:32=*shop EnableBCD:11=false DatasetCount:6=2 "
                                     u"IsolationLevel:6=4 DatasetParcel_0:41="));
    QCOMPARE(goodsOf(sent.parcel(u"DatasetParcel_1")),
        u"TableName:34=t ClearSQL:34=clear DatasetBody:41="_s + QString::fromUtf8(packed(table({ 2 }))));
    QVERIFY(!db->WriteMultipleDatasets());
}

// 25 records in pages of 10. Every other page gets lost, as often as is told.
static std::function<TParcel(const TParcel &)> pages(int records, int lost = 0)
{
    // Copies of the returned function share these counters through the pointers, so the count goes
    // on whichever copy is called.
    const auto next = std::make_shared<std::atomic<int>>(0);
    const auto toLose = std::make_shared<std::atomic<int>>(lost);
    return [=](const TParcel &task) {
        if (task.integer(u"TaskId") == 71 && (*toLose)-- > 0)
            return TestNode::failure("1", "lost");
        return done({ { u"QueryId"_s, 3 }, { u"QuerySessionId"_s, 4 }, { u"AllRecords"_s, records },
            { u"PageData"_s, packed(table({ task.integer(u"TaskId") == 71 ? ++*next : 0 })) },
            { u"Dataset"_s, packed(table({})) } });
    };
}

// With 25 records in pages of 10 the accessor must round up and ask for 3 pages. One task opens
// the query, three fetch pages and a last one, 73, ends it.
void DbAccessorTest::readsPages()
{
    node->answerTasks(pages(25));
    QStringList progress;
    db->OnDatasetFetchProgress = [&](int all, int current) { progress += u"%1/%2"_s.arg(current).arg(all); };
    ParcelTable rows;
    QVERIFY(db->ReadLargeDataset(u"s"_s, 10, rows));
    QCOMPARE(numbersIn(rows), QList({ 1, 2, 3 }));
    QCOMPARE(progress, QStringList({ u"1/3"_s, u"2/3"_s, u"3/3"_s }));
    const QString page = u"TaskId:6=71 QueryId:6=3 QuerySessionId:6=4 EnableBCD:11=false"_s;
    QCOMPARE(tasks(),
        QStringList({ u"TaskId:6=70 DatabaseId:32=*shop SQLCommand:34=s EnableBCD:11=false PageSize:6=10 "
                      "IsolationLevel:6=4"_s,
            page, page, page, u"TaskId:6=73 QueryId:6=3 QuerySessionId:6=4"_s }));
    QVERIFY(!db->InPageQuery());

    // From within the callback a second paged read is refused while the first is still running,
    // and then the first is cancelled. It returns false, keeps the one page that had arrived, and
    // still sends task 73 to end the query.
    bool again = true;
    db->OnDatasetFetchProgress = [&](int, int) {
        ParcelTable other;
        again = db->ReadLargeDataset(u"s"_s, 10, other);
        db->ReadLargeCancel();
    };
    QVERIFY(!db->ReadLargeDataset(u"s"_s, 10, rows));
    QVERIFY(!again);
    QCOMPARE(rows.count(), 1);
    QCOMPARE(node->lastTask().task.integer(u"TaskId"), 73);
}

// With no records there is no page to fetch, so task 71 is skipped: the query is closed and an
// ordinary read, task 61, supplies the empty table. The parameters must last until that read,
// which needs them as well.
void DbAccessorTest::readsAnEmptyResultAtOnce()
{
    node->answerTasks(pages(0));
    int arrived = 0;
    // Adds one for each arrival plus one for each record, so a total of 1 means a single page
    // without records.
    db->OnPageDataArrive = [&](const ParcelTable &page) { arrived += 1 + page.count(); };
    db->ParamParcel = { { u"a"_s, 1 } };
    QVERIFY(db->DownloadLargeDataset(u":a"_s, 10));
    QCOMPARE(arrived, 1);
    QList<qint64> ids;
    for (const TestNode::Request &request : node->tasks())
        ids += request.task.integer(u"TaskId");
    QCOMPARE(ids, QList<qint64>({ 70, 73, 61 }));
    QVERIFY(node->lastTask().task.has(u"Parameters"));
    QVERIFY(node->lastTask().task.flag(u"IsAdoFormat"));
}

void DbAccessorTest::copiesIntoALocalTable()
{
    QList<int> copied;
    QStringList columns{ u"N"_s, u"other"_s };
    // The target has columns N and other, while the page has n. Values are counted only if the
    // names come as n alone, so columns must match regardless of case and those missing from the
    // page must be left out.
    const LocalTable target{ [&] { return columns; },
        [&](const QStringList &names, const QVariantList &values) {
            if (names == QStringList{ u"n"_s })
                copied += values[0].toInt();
        } };
    // Two lost requests are made up for by a third try. With three losses the read gives up, and
    // nothing is added to the three records already copied.
    node->answerTasks(pages(25, 2));
    QVERIFY(db->ReadLargeDataset(u"s"_s, 10, target));
    QCOMPARE(copied, QList({ 1, 2, 3 }));
    node->answerTasks(pages(25, 3));
    QVERIFY(!db->ReadLargeDataset(u"s"_s, 10, target));
    QCOMPARE(copied.size(), 3);
}

// While merging, commands are collected instead of sent, and CommitTrans sends them as one task.
// Misuse of the session is reported by an exception, whose text refusalOf returns.
void DbAccessorTest::mergesTasks()
{
    QCOMPARE(refusalOf([&] { db->CommitMergeTasks(); }), u"No merged tasks exists to commit."_s);
    db->BeginTrans();
    QCOMPARE(refusalOf([&] { db->BeginTrans(); }), u"Unable do it while transaction or merging session active."_s);
    // Committing without any collected task just ends the session and sends nothing.
    db->CommitTrans();
    QVERIFY(!db->InMerging());
    QVERIFY(node->tasks().isEmpty());

    db->BeginTrans();
    QString value = u"old"_s;
    // The command is only noted down, so success says nothing about its result and the old value
    // is emptied. Results come with the commit, in RetValueList.
    QVERIFY(db->ExecuteSql(u"a"_s, true, value));
    QCOMPARE(value, QString());
    // Together with the statement above, these 127 commands reach the limit of 128, so the next
    // one is refused.
    for (int i = 1; i < 128; ++i)
        QVERIFY(db->ExecuteCommand(u"b%1"_s.arg(i)));
    QCOMPARE(refusalOf([&] { db->ExecuteCommand(u"c"_s); }), u"Task count out of goods limit(128)."_s);
    QVERIFY(node->tasks().isEmpty());

    node->answerTasks([](const TParcel &) { return TestNode::failure("9", "locked"); });
    QCOMPARE(refusalOf([&] { db->CommitTrans(); }), u"Remote processing failed: 9-locked"_s);
    // A failed commit keeps the session and its tasks, so the caller can commit again, as happens
    // below, or roll back.
    QVERIFY(db->InMerging());
    node->answerTasks([](const TParcel &) {
        return done({ { u"RetValueList"_s, u"1\r\n2"_s }, { u"_Output_Count"_s, 1 },
            { u"Task1_Output"_s, TParcel{ { u"x"_s, 1 } } } });
    });
    db->CommitTrans();
    const TParcel sent = node->lastTask().task;
    QVERIFY(goodsOf(sent).startsWith(u"TaskId:6=128 DatabaseId:32=*shop EnableBCD:11=false IsolationLevel:6=4 "
                                     "TaskCount:6=128 BatchTasks:41="_s));
    TParcel batch;
    QVERIFY(batch.UnzipFromStream(sent.GetBinaryGoods(u"BatchTasks")));
    // Tasks are numbered from 1 in the batch: Task1 is a, Task2 is b1, and so Task128 is b127.
    // GetOutputParcel counts from 0, so index 0 reads Task1_Output.
    QCOMPARE(batch.parcel(u"Task128").text(u"SQLCommand"), u"b127"_s);
    QVERIFY(batch.parcel(u"Task1").has(u"_Admin_Id"));
    QCOMPARE(db->RetValueList, QStringList({ u"1"_s, u"2"_s }));
    QCOMPARE(db->GetOutputParcel(0)->integer(u"x"), 1);
    QVERIFY(!db->GetOutputParcel(1) && !db->GetOutputParcel(-1));
    QVERIFY(!db->InMerging());
}

// In a merging session failures are thrown as bare text without a code. Reading a dataset is not
// collected but asks the node at once, so it can fail right there. TableExists still returns false
// and sets LastError, and after RollbackTrans ExecuteCommand does so again.
void DbAccessorTest::throwsWhileMerging()
{
    db->BeginMergeTasks();
    ParcelTable rows;
    node->answerTasks([](const TParcel &) { return TestNode::failure("1", "no table"); });
    QCOMPARE(refusalOf([&] { db->ReadDataset(u"s"_s, rows); }), u"no table"_s);
    connection->Disconnect();
    QCOMPARE(refusalOf([&] { db->ExecuteCommand(u"s"_s); }), u"System not ready to commit task."_s);
    bool exists = false;
    QVERIFY(!db->TableExists(u"t"_s, exists));
    QCOMPARE(db->LastError(), u"0215805-System not ready to commit task."_s);
    db->RollbackTrans();
    QVERIFY(!db->ExecuteCommand(u"s"_s));
}

void DbAccessorTest::forgetsTheConnection()
{
    // Values outside the permitted range are ignored, not moved to the nearest limit: after 0 and
    // 901 the timeout is still 30.
    for (const int wrong : { 0, 901 })
        db->TaskTimeout = wrong;
    QCOMPARE(db->TaskTimeout, 30);
    // Destroying the connection also clears the accessor's pointer to it, so a later call reports
    // that it is not ready instead of using a dead object.
    connection.reset();
    QVERIFY(!db->UserConnection);
    QVERIFY(!db->ExecuteCommand(u"s"_s));
    QCOMPARE(db->LastError(), u"0210705-System not ready to commit task."_s);
}

// Runs the tests with a QCoreApplication, so no display is needed. The moc file is included below
// because the class with Q_OBJECT is declared in this source file and not in a header.
QTEST_GUILESS_MAIN(DbAccessorTest)
#include "DbAccessorTest.moc"
