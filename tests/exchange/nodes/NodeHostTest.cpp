/*
 * Plays the node that hosts this code as a plug-in: the functions in host sit in a table of
 * callbacks, and the tests reach them through TAPIObjects and TUserConnection without a network.
 * The address of the table is handed over either in a parcel or as text from a server variable.
 * host::parcel fills the table, which is static and so still valid after the call; it has to run
 * before either way is used.
 */
#include "exchange/nodes/TaskCommit.h"
#include "exchange/parcel/MemoryBlock.h"
#include "tests/exchange/nodes/TestNode.h"

#include <QTest>
#include <stdexcept>

using namespace Qt::StringLiterals;

// What a node hands to its plug-ins.
namespace host {

static QByteArray lastRequest;

static char *userList(int status, int type)
{
    return Str2Mem("anna " + QByteArray::number(status * 10 + type) + "\r\nbert\r\n");
}
static char *nothing() { return nullptr; }
static char *failing(const char *) { throw std::runtime_error("no"); }
static char *status() { return Str2Mem("{\"ok\":1}"); }

static bool isValidUser(const char *user, const char *password) { return user == "anna"_ba && password == "secret"_ba; }

// Leaves the results untouched for silent but says true, and fills them for an unknown node but
// says false; the caller must refuse both. The four ports differ, so a mix-up shows.
static bool queryNode(const char *node, char **ip, int *taskPort, int *msgPort, int *webPort, int *wsPort)
{
    if (node == "silent"_ba)
        return true;
    *ip = Str2Mem("192.0.2.7");
    *taskPort = 1;
    *msgPort = 2;
    *webPort = 3;
    *wsPort = 4;
    return node == "Node1"_ba;
}

static bool fetchNodes(bool, char **answer)
{
    ParcelTable nodes({ { u"id"_s } });
    nodes.append({ u"Node1"_s });
    *answer = Str2Mem(nodes.bytes());
    return true;
}

static bool execute(const char *request, int timeout, char **answer)
{
    lastRequest = Mem2Str(request);
    *answer = Str2Mem(TParcel{ { u"ProcessResult"_s, true }, { u"Timeout"_s, timeout } }.SaveToStream());
    return true;
}

static quint32 table[128];

// Entries and the address of the table itself are 32 bits wide, so functions and table must lie in
// the lowest 4 GiB.
template <class Function> static quint32 address(Function *function) { return quint32(quintptr(function)); }

static TParcel parcel()
{
    table[5] = address(userList);
    table[7] = address(nothing);
    table[8] = address(failing);
    table[9] = address(status);
    table[10] = address(isValidUser);
    table[47] = address(queryNode);
    table[66] = address(fetchNodes);
    table[115] = address(execute);
    TParcel parcel;
    parcel.PutNativeIntGoods(u"Callback_Proc_List"_s, qint32(address(table)));
    return parcel;
}

// Writes the address of the table as decimal text. A 32-bit number has at most 10 digits, so with
// the closing zero it fits the 16 bytes that the caller must offer.
static qint32 serverVariable(void *connection, char *name, void *buffer, quint32 *size)
{
    if (connection != buffer && name == "API_ENTRANCE"_ba && *size == 16)
        qstrcpy(static_cast<char *>(buffer), QByteArray::number(address(table)).constData());
    return 1;
}

}

class NodeHostTest : public QObject
{
    Q_OBJECT

private slots:
    void callsTheTable();
    void findsItThroughAServer();
    void worksInsideTheNode();
};

void NodeHostTest::callsTheTable()
{
    const TAPIObjects api(host::parcel());
    QStringList list{ u"kept"_s };
    // The table holds a callback that returns null, one that throws, and empty entries. Such calls
    // must return false and leave the list as it was.
    QVERIFY(!api.GetUserGroupList(list) && !api.GetGroupMemberList(u"g"_s, list) && !api.GetNodeList(1, 2, list));
    QCOMPARE(list, QStringList{ u"kept"_s });
    QVERIFY(api.GetUserList(1, 2, list));
    QCOMPARE(list, QStringList({ u"anna 12"_s, u"bert"_s }));
    QString text;
    QVERIFY(api.GetJMSysStatus(text));
    QCOMPARE(text, u"{\"ok\":1}"_s);

    QString ip;
    int ws = 0, web = 0, msg = 0, task = 0;
    QVERIFY(!api.QueryNodeAddress(u"other"_s, ip, ws, web, msg, task));
    QVERIFY(!api.QueryNodeAddress(u"silent"_s, ip, ws, web, msg, task));
    QVERIFY(api.QueryNodeAddress(u"Node1"_s, ip, ws, web, msg, task));
    // Puts the ports back in the order of queryNode, which is the reverse of the one in the call
    // above.
    QCOMPARE(u"%1 %2%3%4%5"_s.arg(ip).arg(task).arg(msg).arg(web).arg(ws), u"192.0.2.7 1234"_s);

    ParcelTable nodes;
    QVERIFY(api.FetchNodeList(true, nodes));
    QCOMPARE(nodes[0].text(u"id"), u"Node1"_s);
    QVERIFY(!api.FetchUserList(nodes));
    QCOMPARE(nodes.count(), 1);
    QVERIFY(!TAPIObjects(TParcel()).IsValidUser(u"anna"_s, u"secret"_s));
}

void NodeHostTest::findsItThroughAServer()
{
    // Called only to fill the table; the parcel is not used.
    host::parcel();
    ExtensionControlBlock server = {};
    server.GetServerVariable = host::serverVariable;
    QVERIFY(TAPIObjects(server).IsValidUser(u"anna"_s, u"secret"_s));
}

void NodeHostTest::worksInsideTheNode()
{
    TUserConnection connection(host::parcel());
    connection.RootNodeId = connection.UserNodeId = u"Node1"_s;
    connection.RootNodeAddress = u"192.0.2.1"_s;
    connection.UserId = u"anna"_s;
    QVERIFY(!connection.Connect());
    QCOMPARE(connection.LastError(), u"010010001-Invalid userid or password."_s);
    connection.UserPassword = u"secret"_s;
    QVERIFY(connection.Connect());
    QCOMPARE(connection.ConnectionId, std::numeric_limits<qint64>::max());
    QCOMPARE(connection.LocateNode(u"Node1"_s)->taskPort, 1);

    const TParcel task{ { u"TaskId"_s, 5 } };
    // The name differs from UserNodeId in case only and still counts as this node: the request
    // arrives unchanged, while ProxyExecute adds a byte 1 and the name of the target behind it.
    const CommitResult direct = RemoteExecute(connection, u"node1"_s, task, 9);
    QVERIFY(direct);
    TParcel reply;
    QVERIFY(reply.LoadFromStream(direct.reply));
    QCOMPARE(reply.integer(u"Timeout"), 9);
    QCOMPARE(host::lastRequest, task.SaveToStream());
    QVERIFY(ProxyExecute(connection, u"Node2"_s, task, 9));
    QCOMPARE(host::lastRequest, task.SaveToStream() + "\x01Node2");
    QVERIFY(!connection.SendAddrQuery());
    connection.Disconnect();
    QVERIFY(!connection.Connected);
}

QTEST_GUILESS_MAIN(NodeHostTest)
#include "NodeHostTest.moc"
