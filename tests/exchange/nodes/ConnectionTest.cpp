/*
 * Drives a TUserConnection against a TestNode and checks both ends: what the caller sees as
 * results, errors and events, and what the node received as bytes and parcels. init() gives each
 * test, and each data row, a fresh node and connection. A test then alters the settings or the
 * node's answers, calls Connect() and compares. Messages arrive while events are handled, so the
 * tests wait for them with QTRY macros instead of comparing at once. The last test sets up a small
 * HTTP server of its own in place of the node.
 */
#include "exchange/nodes/ConnectionThread.h"
#include "exchange/parcel/HexCipher.h"
#include "tests/exchange/nodes/Client.h"

#include <QTcpServer>
#include <QTcpSocket>
#include <QTest>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

class ConnectionTest : public QObject
{
    Q_OBJECT

private slots:
    // The interval is static and so holds for all connections in this program. It is shortened
    // once, before the first test, so that the heartbeat tests don't take long.
    void initTestCase() { ConnectionThread::BeatInterval = 200ms; }
    void init();
    void cleanup();

    void connectsAndChecksTheUser();
    void tellsWhyItCannotConnect_data();
    void tellsWhyItCannotConnect();
    void triesAgainWithoutRegistration();
    void verifiesTheNode();
    void asksTheRootNode();
    void tellsWhyANodeIsNotFound_data();
    void tellsWhyANodeIsNotFound();
    void readsTheAddressBook();
    void noticesALostConnectionAndReturns();
    void keepsTheBeatWhileBusy();
    void passesMessagesOn();
    void assemblesFrames();
    void endsOnUnsoundFrames_data();
    void endsOnUnsoundFrames();
    void bindsProperties_data();
    void bindsProperties();
    void worksWithoutMessages();
    void findsTheNodeWithTheLeastToDo();

private:
    // Hands out the events and empties the list, so each check sees just what has happened since
    // the one before.
    QString events() { return std::exchange(m_events, {}); }

    std::unique_ptr<TestNode> node;
    std::unique_ptr<TUserConnection> connection;
    QString m_events;
};

void ConnectionTest::init()
{
    // The node comes first, since aim() needs its ports.
    node = std::make_unique<TestNode>();
    connection = std::make_unique<TUserConnection>();
    aim(*connection, node->ports);
    m_events.clear();
    connection->OnConnectSuccess = [this] { m_events += u"success "; };
    connection->OnConnectFail = [this] { m_events += u"fail "; };
    connection->OnDisconnect = [this] { m_events += u"disconnect "; };
}

void ConnectionTest::cleanup()
{
    // The connection goes before the node, so that it is taken down while its other end still
    // exists.
    connection.reset();
    node.reset();
}

void ConnectionTest::connectsAndChecksTheUser()
{
    QVERIFY(connection->Connect());
    QCOMPARE(events(), u"success "_s);
    QCOMPARE(connection->ConnectionId, 77);
    QCOMPARE(connection->LocalIPAddress(), u"127.0.0.1"_s);
    // Connecting a second time succeeds without doing anything: there is no event, and below the
    // node has still seen just one task.
    QVERIFY(connection->Connect());
    QCOMPARE(events(), QString());

    QCOMPARE(node->tasks().size(), 1);
    const TestNode::Request check = node->lastTask();
    // Compared byte for byte, including the order of the headers and the Connection line that
    // appears twice. X_Timeout is the 2 that aim() set as ConnectTimeout.
    QCOMPARE(check.head,
        "POST / HTTP/1.1\r\nConnection: Keep-Alive\r\nHost: 127.0.0.1:" + QByteArray::number(node->ports.tasks)
            + "\r\nContent-Length: " + QByteArray::number(check.body.size())
            + "\r\nContent-Type: application/parcel_nr\r\nConnection: Keep-Alive\r\nX_Timeout: 2\r\n\r\n");
    // The node's parcel is saved again and must give the same bytes, so nothing in the body was
    // passed over when it was read.
    QCOMPARE(check.body, check.task.SaveToStream());
    QCOMPARE(check.task.GetEncryptStringGoods(u"SystemFlag"), "Task_Request");
    QCOMPARE(check.task.GetEncryptStringGoods(u"RequestUserId"), "anna@Node1");
    QCOMPARE(goodsOf(check.task), u"TaskId:6=999 UserId:32=*anna UserPassword:32=*secret"_s);

    connection->Disconnect();
    QCOMPARE(events(), u"disconnect "_s);
    QVERIFY(!connection->Connected);
    QCOMPARE(connection->ConnectionId, 0);
    // Disconnecting twice is allowed, and the second time no event is raised.
    connection->Disconnect();
    QCOMPARE(events(), QString());
}

void ConnectionTest::tellsWhyItCannotConnect_data()
{
    QTest::addColumn<std::function<void(TUserConnection &)>>("change");
    QTest::addColumn<QString>("error");
    QTest::addColumn<QString>("events");
    // Each row starts from settings that work and spoils one of them; the expected events are a
    // single fail unless the row says otherwise.
    const auto row = [](const char *name, const std::function<void(TUserConnection &)> &change, const QString &error,
                         const QString &events = u"fail "_s) { QTest::newRow(name) << change << error << events; };

    const QString incomplete = u"01001-Invalid properties of userconnection component."_s;
    row(
        "no user", [](auto &connection) { connection.UserId = u"  "_s; }, incomplete);
    row(
        "no address", [](auto &connection) { connection.RootNodeAddress = u"0.0.0.0"_s; }, incomplete);
    // Names under .invalid are reserved and never resolve, so the lookup fails on any network.
    row(
        "unknown host", [](auto &connection) { connection.RootNodeAddress = u"no-such-host.invalid"_s; },
        u"01002-Addressing user node failed."_s);
    // Here the message connection is tried and turned down, so a disconnect comes before the fail.
    // The other rows fail without one.
    row(
        "refused", [](auto &connection) { connection.UserNodeMsgPort = 1; },
        u"01003-Connect to server [127.0.0.1:1] failed."_s, u"disconnect fail "_s);
    // Differs from the right password in one capital letter.
    row(
        "wrong password", [](auto &connection) { connection.UserPassword = u"Secret"_s; },
        u"01009-Invalid userid or password."_s);
}

void ConnectionTest::tellsWhyItCannotConnect()
{
    QFETCH(std::function<void(TUserConnection &)>, change);
    change(*connection);
    QVERIFY(!connection->Connect());
    QTEST(connection->LastError(), "error");
    QTEST(events(), "events");
    // Reading the error also clears it, so the second read gives "-", an empty code and an empty
    // text with the dash between. A test that needs the error twice has to keep it.
    QCOMPARE(connection->LastError(), u"-"_s);
    QVERIFY(!connection->Connected);
}

void ConnectionTest::triesAgainWithoutRegistration()
{
    // The node accepts the connection but has no registration to send, so no connection id ever
    // arrives.
    node->setRegistration({});
    connection->ConnectTimeout = 1;
    QElapsedTimer timer;
    timer.start();
    QVERIFY(!connection->Connect());
    QCOMPARE(connection->LastError(), u"01006-No connectionid received."_s);
    // With a timeout of 1 second a single wait would be over long before 2.5 seconds, so Connect()
    // must have waited more than once. The upper limit shows that it gives up in the end.
    QVERIFY(timer.elapsed() > 2500 && timer.elapsed() < 10'000);
}

void ConnectionTest::verifiesTheNode()
{
    TParcel registration = TestNode::registration();
    // The verify id is the connection id, 77, enciphered with the node's key. A connection that
    // deciphers it with the same key knows that the node has that key too.
    registration.PutAnsiStringGoods(u"ConnectionVerifyId"_s, Encrypt(TestNode::Key, "77"));
    node->setRegistration(registration);
    QVERIFY(connection->Connect());
    connection->Disconnect();

    registration.PutAnsiStringGoods(u"ConnectionVerifyId"_s, Encrypt("another key", "77"));
    node->setRegistration(registration);
    // Clears the tasks of the successful login, so that the last check speaks of the second
    // attempt alone.
    node->forget();
    QVERIFY(!connection->Connect());
    QCOMPARE(connection->LastError(), u"01009-Invalid userid or password."_s);
    // The error reads like that of a wrong password, but it is found before any task is sent: a
    // node with another key doesn't receive the user's password.
    QVERIFY(node->tasks().isEmpty());
}

// Builds a root node's answer about another node. The key is set before the address is put in, as
// that goods is enciphered with it.
static TParcel whereabouts(const QByteArray &ip, int messagePort, int taskPort)
{
    TParcel place{ { u"ProcessResult"_s, true }, { u"MessagePort"_s, messagePort }, { u"TaskPort"_s, taskPort },
        { u"WebPort"_s, 8001 }, { u"WsPort"_s, 8002 } };
    place.SetEncryptKey(TestNode::Key);
    place.PutEncryptStringGoods(u"IPAddress"_s, ip);
    return place;
}

void ConnectionTest::asksTheRootNode()
{
    node->knowNode("Node2", whereabouts("127.0.0.1", node->ports.messages, 999));
    // As the user's node is now another than the root node, Connect() asks for its address first,
    // which makes one query. The message port 5882 is replaced by the one in the answer.
    connection->UserNodeId = u"Node2"_s;
    connection->UserNodeMsgPort = 5882;
    QVERIFY(connection->Connect());
    QCOMPARE(node->addressQueries(), 1);
    QCOMPARE(connection->UserNodeAddress(), u"127.0.0.1"_s);
    QCOMPARE(connection->UserNodeMsgPort, node->ports.messages);
    // The answer named 999 as task port, but the connection keeps the one it was given by aim().
    // The login has to go there to succeed.
    QCOMPARE(connection->UserNodeTaskPort, node->ports.tasks);

    node->knowNode("Node3", whereabouts("192.0.2.3", 31, 32));
    // The same node is asked for twice and the count of queries rises from 1 to 3, so the answer
    // isn't kept for the second call.
    for (int i = 0; i < 2; ++i) {
        const auto place = connection->LocateNode(u"Node3"_s);
        QVERIFY(place);
        QCOMPARE(place->address, u"192.0.2.3"_s);
        QCOMPARE(place->taskPort, 32);
        QCOMPARE(place->wsPort, 8002);
    }
    QCOMPARE(node->addressQueries(), 3);
    QVERIFY(!connection->LocateNode(u"Node4"_s));
    QCOMPARE(connection->LastError(), u"-Target node is offline."_s);
}

void ConnectionTest::tellsWhyANodeIsNotFound_data()
{
    QTest::addColumn<QByteArray>("reply");
    QTest::addColumn<QString>("error");
    // The first four bytes of a reply are its length, lowest byte first. In the last row that is
    // 12, and twelve bytes follow, so the reply passes the length check and fails only when it is
    // read as a parcel.
    QTest::newRow("too short") << QByteArray::fromHex("08000000 0000000000000000")
                               << u"-RemoteExecute2 fails: Invalid data length."_s;
    QTest::newRow("too long") << QByteArray::fromHex("01000002") << u"-RemoteExecute2 fails: Invalid data length."_s;
    QTest::newRow("not a parcel") << QByteArray::fromHex("0c000000 ffffffffffffffffffffffff")
                                  << u"-Fails return from root node."_s;
}

void ConnectionTest::tellsWhyANodeIsNotFound()
{
    QFETCH(QByteArray, reply);
    // The lambda copies the reply, because the node keeps it until cleanup(), when this function's
    // variables are gone.
    node->mangleAddresses([=](const QByteArray &) { return reply; });
    QVERIFY(!connection->QueryNodeAddress(u"Node2"_s));
    QTEST(connection->LastError(), "error");
}

void ConnectionTest::readsTheAddressBook()
{
    TParcel registration = TestNode::registration();
    // Fields are parted by tabs and each record ends with \r. The status list has no ids; its
    // records belong to the nodes by position, so the first one is A's.
    registration.set(u"NodeList"_s,
        toCodePage(u"A\t总店\t1\t192.0.2.1\t11\t12\rB\tb\t2\t192.0.2.2\t21\t22\rC\tc\t3\t0.0.0.0\t31\t32\r"));
    registration.set(u"StatusList"_s, "shop.invalid\t0\t1\r10.0.0.2\t1\t0\r127.0.0.1\tx\tx\r"_ba);
    node->setRegistration(registration);
    QVERIFY(connection->Connect());

    const auto seen = [&] {
        QStringList all;
        for (const TNodeAddressRecord &entry : connection->Nodes.all())
            all += u"%1 %2 %3 %4/%5/%6/%7 %8%9"_s.arg(entry.NodeId, entry.NodeName, entry.NodeAddress)
                       .arg(entry.MsgPort)
                       .arg(entry.TaskPort)
                       .arg(entry.WebPort)
                       .arg(entry.WsPort)
                       .arg(entry.IsOnline)
                       .arg(entry.IsDuplex);
        return all;
    };
    // A and C take the address from the status list, B keeps its own from the node list. Without a
    // PortList the last two ports are 1880 and 1881. Flags that aren't numbers, as C's x, count as
    // 0.
    QCOMPARE(seen(),
        QStringList({ u"A 总店 shop.invalid 11/12/1880/1881 01"_s, u"B b 192.0.2.2 21/22/1880/1881 10"_s,
            u"C c 127.0.0.1 31/32/1880/1881 00"_s }));
    // B is found by a small b, so the case of an id doesn't matter.
    QCOMPARE(connection->LocateNode(u"b"_s)->taskPort, 22);
    QCOMPARE(connection->LocateNode(u"C"_s)->address, u"127.0.0.1"_s);

    TParcel update = registration;
    update.set(u"NodeList"_s, "a\tA2\t1\t192.0.2.9\t13\t14\r"_ba);
    update.set(u"PortList"_s, "81\t82\r"_ba);
    // Without a status list the entry has to do with what the node list says. It then counts as
    // online and not duplex, as the 10 below shows.
    update.RemoveGoods(u"StatusList");
    node->sendMessage(update);
    QTRY_COMPARE(seen().first(), u"a A2 192.0.2.9 13/14/81/82 10"_s);
    // The record for a has replaced A instead of being added, and B and C, which the update
    // doesn't mention, are still there.
    QCOMPARE(seen().size(), 3);

    // A record without its closing \r is turned down with an error text, which merge() returns.
    QCOMPARE(connection->Nodes.merge("no end", {}, {}), u"Invalid NAB data."_s);
}

void ConnectionTest::noticesALostConnectionAndReturns()
{
    QVERIFY(connection->Connect());
    node->cut();
    QTRY_VERIFY(!connection->Connected);
    QCOMPARE(events(), u"success disconnect "_s);
    // The same object can connect again after a loss; nothing has to be set anew.
    QVERIFY(connection->Connect());
    QCOMPARE(events(), u"success "_s);
}

void ConnectionTest::keepsTheBeatWhileBusy()
{
    // Atomic, because OnHeartbeat is called from another thread while this one sleeps below.
    std::atomic<int> beats = 0;
    connection->UserHeartbeatInterval = 10;
    connection->OnHeartbeat = [&] { ++beats; };
    QVERIFY(connection->Connect());
    // Waits up to 500 times 10 ms and stops at the first message. A QTRY macro won't do here, as
    // it would handle events and hide a heartbeat that depends on them.
    for (int i = 0; i < 500 && node->messages().isEmpty(); ++i)
        QThread::msleep(10); // no event is handled meanwhile
    QVERIFY(beats > 0);
    QCOMPARE(goodsOf(node->messages().first()), u"RequestId:6=9999"_s);
    QCOMPARE(node->messages().first().GetEncryptStringGoods(u"SystemFlag"), "Message_Request");
}

void ConnectionTest::passesMessagesOn()
{
    QStringList heard;
    connection->MessageBroker
        = [&](const TParcel &message, const QString &from) { heard += from + u": "_s + message.text(u"Text"); };
    connection->RpcBroker
        = [&](const QString &plugin, const TParcel &call) { heard += u"call "_s + plugin + u' ' + call.text(u"Text"); };
    QVERIFY(connection->Connect());
    // The sender's name is enciphered, and the goods it is stored under tells whether a plugin or
    // a user has sent the message.
    const auto message = [](int id, const QString &sender, const QByteArray &name, const QString &text) {
        TParcel parcel{ { u"ResponseId"_s, id }, { u"Text"_s, text } };
        parcel.SetEncryptKey(TestNode::Key);
        parcel.PutEncryptStringGoods(sender, name);
        return parcel;
    };
    node->sendMessage(message(21, u"FromPluginId"_s, "stock", u"一"_s));
    // Id 11 reaches neither broker. It is sent between two messages that do arrive, so the
    // comparison below would show it if it were passed on.
    node->sendMessage(message(11, u"FromUserId"_s, "bert", u"dropped"_s));
    node->sendMessage(message(26, u"FromUserId"_s, "bert", u"二"_s));
    TParcel call = message(22, u"FromUserId"_s, "bert", u"三"_s);
    // This mark sends the parcel to RpcBroker instead of MessageBroker, and _PluginName says which
    // plugin is called.
    call.set(u"P2SP_RPC_Request"_s, true);
    call.set(u"_PluginName"_s, u"prices"_s);
    node->sendMessage(call);
    QTRY_COMPARE(heard, QStringList({ u"stock: 一"_s, u"bert: 二"_s, u"call prices 三"_s }));
}

void ConnectionTest::assemblesFrames()
{
    QStringList heard;
    connection->MessageBroker = [&](const TParcel &message, const QString &) { heard += message.text(u"Text"); };
    QVERIFY(connection->Connect());
    const auto frame = [](const QString &text) {
        return TParcel{ { u"ResponseId"_s, 21 }, { u"Text"_s, text } }.SaveToStringWithLength();
    };
    // Two whole frames and the first 2 bytes of a third, which is half of its length. Both whole
    // ones must be passed on without waiting for the rest.
    node->sendMessage(frame(u"1"_s) + frame(u"2"_s) + frame(u"3"_s).first(2));
    QTRY_COMPARE(heard.size(), 2);
    // The next 9 bytes complete the length and begin the body. The pause lets them arrive by
    // themselves; then the bytes from 2 + 9 = 11 onwards come together with a whole fourth frame.
    node->sendMessage(frame(u"3"_s).sliced(2, 9));
    QTest::qWait(20);
    node->sendMessage(frame(u"3"_s).sliced(11) + frame(u"4"_s));
    QTRY_COMPARE(heard.join(u""), u"1234"_s);
}

void ConnectionTest::endsOnUnsoundFrames_data()
{
    QTest::addColumn<QByteArray>("frame");
    // The first two rows have a length that can't be: 0, and -1 when read as a signed number. In
    // the other two the length of 8 is right and the content isn't.
    QTest::newRow("nothing") << QByteArray::fromHex("00000000");
    QTest::newRow("below nothing") << QByteArray::fromHex("ffffffff");
    QTest::newRow("no goods") << QByteArray::fromHex("08000000 0000a80300000000");
    QTest::newRow("not a parcel") << QByteArray::fromHex("08000000 ffffffffffffffff");
}

void ConnectionTest::endsOnUnsoundFrames()
{
    QVERIFY(connection->Connect());
    QFETCH(QByteArray, frame);
    // An unsound frame ends the connection instead of being skipped, for after a wrong length
    // nothing tells where the next frame begins.
    node->sendMessage(frame);
    QTRY_VERIFY(!connection->Connected);
    QCOMPARE(events(), u"success disconnect "_s);
}

using Task = std::function<bool(TUserConnection &)>;

void ConnectionTest::bindsProperties_data()
{
    QTest::addColumn<Task>("task");
    QTest::addColumn<QString>("goods");
    QTest::addColumn<QString>("notReady");
    QTest::addColumn<QString>("refused");
    // The codes follow from the task's id: for 115 it is 115 * 100 + 1 = 11501, so the error
    // begins with 0211501. With keepsNodeError false the node's own error isn't passed on and "-"
    // is left.
    const auto row = [](int id, const Task &task, const QString &argument, bool keepsNodeError = true) {
        QTest::addRow("%d", id) << task << u"TaskId:6=%1 ConnectionId:7=77"_s.arg(id) + argument
                                << u"02%1-System not ready to execute."_s.arg(id * 100 + 1)
                                << (keepsNodeError ? u"12-no"_s : u"-"_s);
    };
    row(
        115, [](auto &c) { return c.BindIntProp(5); }, u" IntProp:6=5"_s, false);
    row(
        116, [](auto &c) { return c.BindStrProp(u"五"_s); }, u" StrProp:32=五"_s);
    // Clearing takes no argument, so beside the two ids the task carries no goods.
    row(122, [](auto &c) { return c.ClearIntProp(); }, {});
    row(123, [](auto &c) { return c.ClearStrProp(); }, {});
    row(
        150, [](auto &c) { return c.BindRoleId(u"r"_s); }, u" RoleId:32=r"_s);
    row(153, [](auto &c) { return c.ClearRoleId(); }, {});
}

void ConnectionTest::bindsProperties()
{
    QFETCH(Task, task);
    // Before Connect() the task fails at once with its own "not ready" error; the node isn't
    // needed for it.
    QVERIFY(!task(*connection));
    QTEST(connection->LastError(), "notReady");
    QVERIFY(connection->Connect());
    QVERIFY(task(*connection));
    QTEST(goodsOf(node->lastTask().task), "goods");
    // A task gets 60 here, not the 2 of ConnectTimeout, which the login used.
    QVERIFY(node->lastTask().head.contains("X_Timeout: 60\r\n"));
    // Set only after Connect(), as the login check is a task as well and would be refused too.
    node->answerTasks([](const TParcel &) { return TestNode::failure("12", "no"); });
    QVERIFY(!task(*connection));
    QTEST(connection->LastError(), "refused");
}

void ConnectionTest::worksWithoutMessages()
{
    connection->ConnectMode = TUserConnection::cmClose;
    // Nobody listens on port 1, so Connect() could not succeed if it still tried to open the
    // message connection.
    connection->UserNodeMsgPort = 1;
    connection->UserHeartbeatInterval = 10;
    std::atomic<int> beats = 0;
    connection->OnHeartbeat = [&] { ++beats; };
    QVERIFY(connection->Connect());
    // No registration comes by message in this mode, so the login itself asks for the list of
    // nodes.
    QCOMPARE(goodsOf(node->lastTask().task),
        u"TaskId:6=999 UserId:32=*anna UserPassword:32=*secret FetchNodeList:11=true"_s);

    node->answerTasks([](const TParcel &) { return TestNode::registration(); });
    // Without a message connection the heartbeat goes out as a task, number 195. Its answer is a
    // registration here, and the connection has the id 77 from it.
    QTRY_COMPARE(beats, 1);
    QCOMPARE(goodsOf(node->lastTask().task), u"TaskId:6=195"_s);
    QCOMPARE(connection->ConnectionId, 77);

    // A heartbeat that nobody answers doesn't hold up the end.
    node->mangleReplies([](const QByteArray &) { return QByteArray(); });
    // Empties the node's list, so that the one task awaited next is a new heartbeat. Disconnect()
    // is then called while that one is still without an answer.
    node->forget();
    QTRY_COMPARE(node->tasks().size(), 1);
    QElapsedTimer timer;
    timer.start();
    connection->Disconnect();
    QVERIFY(timer.elapsed() < 20'000); // not the 60 seconds of the task
}

void ConnectionTest::findsTheNodeWithTheLeastToDo()
{
    QTcpServer gateway;
    QVERIFY(gateway.listen(QHostAddress::LocalHost));
    QByteArray request;
    QByteArray answer;
    connect(&gateway, &QTcpServer::newConnection, [&] {
        QTcpSocket *socket = gateway.nextPendingConnection();
        connect(socket, &QTcpSocket::readyRead, [&, socket] {
            request += socket->readAll();
            // The request may come in pieces and is collected. Its body is a JSON object, so the
            // closing brace marks the end, and the answer isn't sent before that.
            if (request.endsWith('}'))
                socket->write(
                    "HTTP/1.1 200 OK\r\nContent-Length: " + QByteArray::number(answer.size()) + "\r\n\r\n" + answer);
        });
    });
    // The gateway lives in this same thread, so it can answer only because CLBQuery() lets events
    // be handled while it waits. The request is cleared first, as the gateway appends to it.
    const auto ask = [&](TUserConnection::TNodeRecord &best) {
        request.clear();
        return connection->CLBQuery(u"127.0.0.1"_s, gateway.serverPort(), best, u"2"_s);
    };
    const auto nodeWith = [](const QByteArray &id, int weight, int connections) {
        return "{\"NodeId\":\"" + id + "\",\"NodeAddress\":\"10.0.0.1\",\"TaskPort\":5,\"Weight\":"
            + QByteArray::number(weight) + ",\"Connections\":" + QByteArray::number(connections) + "}";
    };
    // The weights are equal, so the number of connections decides: 0, 10 and 30.
    answer = "[" + nodeWith("a", 5, 0) + "," + nodeWith("b", 5, 10) + "," + nodeWith("c", 5, 30) + "]";
    QMap<QString, int> chosen;
    for (int i = 0; i < 40; ++i) {
        TUserConnection::TNodeRecord best;
        QVERIFY(ask(best));
        QCOMPARE(best.TaskPort, 5);
        ++chosen[best.NodeId];
    }
    // Both a and b have to come up within the 40 queries and c never, so the choice varies between
    // nodes with little to do and isn't always the very best.
    QCOMPARE(chosen.keys(), QStringList({ u"a"_s, u"b"_s }));
    // The 2 at the end of the path is the last argument that ask() passes to CLBQuery().
    QVERIFY(request.startsWith("POST /common/clbgateway2 HTTP/1.1\r\n"));
    QVERIFY(request.endsWith("\r\n\r\n{\"TaskId\":9}"));

    TUserConnection::TNodeRecord best;
    // An empty list is a sound answer without a node and has an error of its own, 10001. An empty
    // body isn't an answer at all and gives 10000 with no text.
    answer = "[]";
    QVERIFY(!ask(best));
    QCOMPARE(connection->LastError(), u"10001-No balance node found."_s);
    answer = "";
    QVERIFY(!ask(best));
    QCOMPARE(connection->LastError(), u"10000-"_s);
}

QTEST_GUILESS_MAIN(ConnectionTest)
#include "ConnectionTest.moc"
