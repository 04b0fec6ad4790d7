#include "exchange/nodes/TaskCommit.h"
#include "exchange/parcel/Compression.h"
#include "exchange/parcel/Fish.h"
#include "tests/exchange/nodes/Client.h"

#include <QElapsedTimer>
#include <QTest>
#include <latch>

using namespace Qt::StringLiterals;

class TaskCommitTest : public QObject
{
    Q_OBJECT

private slots:
    void initTestCase() { TSocketPool::SweepInterval = std::chrono::milliseconds(50); }
    void init();
    void cleanup();

    void writesTheHead_data();
    void writesTheHead();
    void authenticates_data();
    void authenticates();
    void goesThroughTheUserNode();
    void enciphersWholeTasks();
    void tellsWhatFailed_data();
    void tellsWhatFailed();
    void reusesConnections();
    void opensOneForEachThread();
    void closesIdleConnections();
    void postsThroughANode();
    void packsStreams_data();
    void packsStreams();

private:
    TParcel task() const
    {
        TParcel parcel{ { u"TaskId"_s, 5 } };
        connection->PutAuthInfo(parcel, u"Node1"_s);
        return parcel;
    }
    CommitResult run(int timeout = 2) { return RemoteExecute(*connection, u"Node1"_s, task(), timeout); }

    std::unique_ptr<TestNode> node;
    std::unique_ptr<TUserConnection> connection;
};

void TaskCommitTest::init()
{
    node = std::make_unique<TestNode>();
    connection = std::make_unique<TUserConnection>();
    aim(*connection, node->ports);
    QVERIFY(connection->Connect());
    node->forget();
}

void TaskCommitTest::cleanup()
{
    connection.reset();
    node.reset();
}

void TaskCommitTest::writesTheHead_data()
{
    QTest::addColumn<int>("port");
    QTest::addColumn<bool>("redirect");
    QTest::addColumn<bool>("enciphered");
    QTest::addColumn<QByteArray>("head");
    QTest::newRow("plain") << 5881 << false << false
                           << "POST / HTTP/1.1\r\nConnection: Keep-Alive\r\nHost: 127.0.0.1:5881\r\n"
                              "Content-Length: %\r\nContent-Type: application/parcel_nr\r\n"
                              "Connection: Keep-Alive\r\nX_Timeout: 2\r\n\r\n"_ba;
    QTest::newRow("all else") << 80 << true << true
                              << "POST / HTTP/1.1\r\nConnection: Keep-Alive\r\nHost: 127.0.0.1\r\n"
                                 "Content-Length: %\r\nContent-Type: application/parcel\r\nX_Packeting: Yes\r\n"
                                 "Connection: Keep-Alive\r\nX_Timeout: 2\r\n\r\n"_ba;
}

// It names the user node, also when the task goes to another one.
void TaskCommitTest::writesTheHead()
{
    QFETCH(int, port);
    QFETCH(bool, redirect);
    QFETCH(bool, enciphered);
    QFETCH(QByteArray, head);
    connection->Nodes.change(u"Node2"_s, [&](TNodeAddressRecord &record) {
        record.NodeAddress = u"127.0.0.1"_s;
        record.TaskPort = node->ports.tasks;
    });
    connection->UserNodeTaskPort = port;
    connection->PacketEncrypt = enciphered;
    const CommitResult result = RemoteExecute(*connection, u"Node2"_s, task(), 2, redirect);
    QVERIFY2(result, qPrintable(result.error));
    const qsizetype plain = task().SaveToStream().size();
    const qsizetype length = enciphered ? plain + 8 - plain % 8 : plain;
    QCOMPARE(node->lastTask().head, head.replace('%', QByteArray::number(length)));
}

void TaskCommitTest::authenticates_data()
{
    QTest::addColumn<QString>("target");
    QTest::addColumn<int>("session");
    QTest::addColumn<bool>("balanced");
    QTest::addColumn<QStringList>("goods");
    const QStringList user{ u"SystemFlag=Task_Request"_s, u"RequestUserId=anna@Abs_Root_Node"_s };
    const QStringList admin = user + QStringList{ u"_Admin_Id=anna"_s, u"_Admin_Password=secret"_s };
    const QStringList session{ u"PublicSessionId=9"_s };
    QTest::newRow("user node") << u"node1"_s << 9 << false << admin;
    QTest::newRow("user node, balanced") << u"Node1"_s << 9 << true << admin + session;
    QTest::newRow("another") << u"Node2"_s << 9 << false << user + session;
    QTest::newRow("another, without session") << u"Node2"_s << 0 << true << admin;
}

void TaskCommitTest::authenticates()
{
    QFETCH(QString, target);
    QFETCH(int, session);
    QFETCH(bool, balanced);
    connection->PublicSessionId = session;
    connection->LoadBalanceEnabled = balanced;
    TParcel parcel;
    connection->PutAuthInfo(parcel, target);
    QStringList seen;
    for (const Goods &goods : parcel)
        seen += goods.name + u'='
            + (goods.type == GoodsType::Int64 ? goods.value().toString()
                                              : QString::fromUtf8(parcel.GetEncryptStringGoods(goods.name)));
    QTEST(seen, "goods");
}

void TaskCommitTest::goesThroughTheUserNode()
{
    connection->RemotingProxy = true;
    QVERIFY(CommitTask(*connection, u"Node2"_s, task(), 2, true));
    const TestNode::Request request = node->lastTask();
    QCOMPARE(request.body, task().SaveToStream() + "\x01Node2");
    QVERIFY(request.head.contains("Content-Type: application/parcel_nr\r\n"));

    QVERIFY(CommitTask(*connection, u"NODE1"_s, task(), 2, true));
    QCOMPARE(node->lastTask().body, task().SaveToStream());
    QVERIFY(node->lastTask().head.contains("Content-Type: application/parcel\r\n"));
}

void TaskCommitTest::enciphersWholeTasks()
{
    connection->PacketEncrypt = true;
    node->answerTasks([](const TParcel &task) { return TParcel{ { u"Seen"_s, task.integer(u"TaskId") } }; });
    for (const bool proxy : { false, true }) {
        const CommitResult result = proxy ? ProxyExecute(*connection, u"Node2"_s, task(), 2)
                                          : RemoteExecute(*connection, u"Node1"_s, task(), 2);
        QVERIFY2(result, qPrintable(result.error));
        TParcel reply;
        QVERIFY(reply.LoadFromStream(result.reply));
        QCOMPARE(reply.integer(u"Seen"), 5);
        QCOMPARE(node->lastTask().proxyTarget, proxy ? "Node2"_ba : ""_ba);
    }
}

void TaskCommitTest::tellsWhatFailed_data()
{
    QTest::addColumn<QByteArray>("reply");
    QTest::addColumn<QString>("error");
    QTest::addColumn<bool>("keepsConnection");
    QTest::newRow("not found") << "HTTP/1.1 404 Not Found\r\nContent-Length: 2\r\n\r\nno"_ba << u"Error code: 2"_s
                               << true;
    QTest::newRow("no length") << "HTTP/1.1 200 OK\r\n\r\n"_ba << u"Error code: 6"_s << false;
    QTest::newRow("length below 0") << "HTTP/1.1 200 OK\r\ncontent-length: -1\r\n\r\n"_ba << u"Error code: 6"_s
                                    << false;
    QTest::newRow("huge") << "HTTP/1.1 200 OK\r\ncontent-length: 99999999999\r\n\r\n"_ba << u"Error code: 6"_s << false;
    QTest::newRow("head without end") << QByteArray(100'000, 'x') << u"Error code: 6"_s << false;
    QTest::newRow("half") << "HTTP/1.1 200 OK\r\ncontent-length: 9\r\n\r\nhalf"_ba << u"Error code: 6"_s << false;
    QTest::newRow("nothing") << QByteArray() << u"Error code: 6"_s << false;
}

void TaskCommitTest::tellsWhatFailed()
{
    QFETCH(QByteArray, reply);
    QFETCH(bool, keepsConnection);
    node->mangleReplies([=](const QByteArray &) { return reply; });
    const int before = node->taskConnections();
    QElapsedTimer timer;
    timer.start();
    const CommitResult result = run(1);
    QVERIFY(!result);
    QTEST(result.error, "error");
    QVERIFY(timer.elapsed() < 20'000);

    node->mangleReplies({});
    QVERIFY(run());
    QCOMPARE(node->taskConnections(), keepsConnection ? before : before + 1);
}

void TaskCommitTest::reusesConnections()
{
    const int before = node->taskConnections();
    for (int i = 0; i < 5; ++i)
        QVERIFY(run());
    QCOMPARE(node->taskConnections(), before);

    // One that the node has closed meanwhile isn't used again.
    node->cut();
    QTRY_VERIFY(!connection->Connected);
    QVERIFY(connection->Connect());
    QVERIFY(run());

    connection->Nodes.change(u"Gone"_s, [](TNodeAddressRecord &record) {
        record.NodeAddress = u"127.0.0.1"_s;
        record.TaskPort = 1;
    });
    QCOMPARE(RemoteExecute(*connection, u"Gone"_s, task(), 2).error, u"Connect to 127.0.0.1:1 fails."_s);
    QCOMPARE(RemoteExecute(*connection, u"Unknown"_s, task(), 2).error, u"Locate target node fails."_s);
}

void TaskCommitTest::opensOneForEachThread()
{
    std::latch allHere(8);
    node->answerTasks([&](const TParcel &task) {
        allHere.arrive_and_wait();
        return task;
    });
    std::atomic<int> right = 0;
    std::vector<std::thread> threads;
    const int before = node->taskConnections();
    for (int i = 0; i < 8; ++i)
        threads.emplace_back([&, i] {
            TParcel parcel = task();
            parcel.set(u"Number"_s, i);
            const CommitResult result = RemoteExecute(*connection, u"Node1"_s, parcel, 5);
            right += parcel.LoadFromStream(result.reply) && parcel.integer(u"Number") == i;
        });
    for (std::thread &thread : threads)
        thread.join();
    QCOMPARE(right, 8);
    QCOMPARE(node->taskConnections(), before + 7);
}

void TaskCommitTest::closesIdleConnections()
{
    TSocketPool pool({}, 60);
    const int kept = pool.AllocSocket(u"127.0.0.1"_s, node->ports.tasks);
    int other = pool.AllocSocket(u"127.0.0.1"_s, node->ports.tasks);
    int used = pool.AllocSocket(u"127.0.0.1"_s, node->ports.tasks);
    QVERIFY(kept >= 0 && other >= 0 && kept != other);
    QCOMPARE(pool.ActiveSocketCount(), 3);
    pool.FreeSocket(kept);
    QCOMPARE(pool.AllocSocket(u"127.0.0.1"_s, node->ports.tasks), kept);
    pool.FreeSocket(kept);
    pool.FreeAndCloseSocket(other);
    QCOMPARE(other, -1);
    QCOMPARE(pool.ActiveSocketCount(), 1);

    // Whoever waits on it goes on.
    std::thread closing([&] { pool.FreeAndCloseSockets(u"127.0.0.1"_s, node->ports.tasks); });
    QByteArray nothing;
    QCOMPARE(receiveSome(used, nothing, 1, Clock::now() + std::chrono::seconds(5)), Ready::Broken);
    closing.join();
    pool.FreeSocket(used);
    QCOMPARE(pool.ActiveSocketCount(), 0);

    QCOMPARE(pool.AllocSocket(u"127.0.0.1"_s, 1), -1);
    QCOMPARE(pool.ActiveSocketCount(), 0);

    // After a while the rest is closed, some earlier than others.
    pool.FreeAndDelayCloseSocket(pool.AllocSocket(u"127.0.0.1"_s, node->ports.tasks), 0);
    pool.FreeSocket(pool.AllocSocket(u"127.0.0.1"_s, node->ports.tasks));
    QTRY_COMPARE(pool.ActiveSocketCount(), 1);
    pool.KeepAliveSeconds = 0;
    QTRY_COMPARE(pool.ActiveSocketCount(), 0);
}

void TaskCommitTest::postsThroughANode()
{
    node->answerTasks([](const TParcel &task) {
        return TParcel{ { u"ProcessResult"_s, true },
            { u"ResponseData"_s, "got " + task.GetBinaryGoods(u"RequestData") } };
    });
    QByteArray output;
    QString error;
    const auto post = [&] {
        return ProxyHttpPost(
            true, *connection, u"Node1"_s, u"http://a/b"_s, u"text/plain"_s, "hello", 3, output, error);
    };
    QVERIFY(post());
    QCOMPARE(output, "got hello");
    QCOMPARE(goodsOf(node->lastTask().task),
        u"TaskId:6=168 AsyncCall:11=true IsHttps:11=false Url:32=*http://a/b Method:32=*POST "
        "RequestHeaders:32=*Content-Length: 5\r\nConnection: close\r\n RequestContentType:32=*text/plain "
        "RequestData:41=hello"_s);
    node->answerTasks([](const TParcel &) { return TestNode::failure("1", "x"); });
    QVERIFY(!post());
    QCOMPARE(error, u"Fails on remote executing."_s);
    node->answerTasks([](const TParcel &) { return TParcel(); });
    QVERIFY(!post());
    QCOMPARE(error, u"Load response data to parcel fails."_s);
    node->mangleReplies([](const QByteArray &) { return "HTTP/1.1 500 no\r\nContent-Length: 0\r\n\r\n"_ba; });
    QVERIFY(!post());
    QCOMPARE(error, u"Communication error on commit task."_s);
}

void TaskCommitTest::packsStreams_data()
{
    QTest::addColumn<QString>("mode");
    QTest::addColumn<QByteArray>("start");
    QTest::newRow("zlib") << u"GZIP"_s << QByteArray::fromHex("789c");
    QTest::newRow("lzo") << u"LZO"_s << QByteArray::fromHex("409c0100");
}

void TaskCommitTest::packsStreams()
{
    QFETCH(QString, mode);
    QFETCH(QByteArray, start);
    const QByteArray plain(40000, 'a');
    const auto packed = CompressStream(mode, plain);
    QVERIFY(packed && packed->startsWith(start) && packed->size() < 1000);
    QCOMPARE(DecompressStream(mode, *packed), plain);
    QVERIFY(!DecompressStream(mode, {}));
    QVERIFY(!DecompressStream(mode, "nonsense"));
}

QTEST_GUILESS_MAIN(TaskCommitTest)
#include "TaskCommitTest.moc"
