/*
 * Drives a user session against a scripted node on the same machine and judges it by return values
 * and last error, by the requests the node remembered, and by the words its callbacks append to
 * m_events. init aims a new session at a new node before each test. A test sets the node's answer
 * first and then makes the call that asks for it. What the node sends unasked takes effect some
 * time later, so it is awaited with the QTRY macros.
 */
#include "exchange/nodes/UserSession.h"
#include "exchange/nodes/ConnectionThread.h"
#include "tests/exchange/nodes/Client.h"

#include <QTest>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

class UserSessionTest : public QObject
{
    Q_OBJECT

private slots:
    void initTestCase() { ConnectionThread::BeatInterval = 100ms; }
    void init();
    void cleanup();

    void logsInAndOut();
    void tellsWhyItCannotLogIn();
    void keepsItsBookOfNodes();
    void endsWhenSupplanted();
    void registersAtOnceOrNotAtAll();

private:
    // Hands out the words and empties the store, so a comparison sees just what happened since the
    // previous one.
    QString events() { return std::exchange(m_events, {}); }
    void answerMessage(int requestId, const TParcel &answer);

    std::unique_ptr<TestNode> node;
    std::unique_ptr<TUserSession> session;
    QString m_events;
};

// Texts of notices are enciphered.
static TParcel notice(int id, const QList<TParcel::Named> &goods = {})
{
    TParcel parcel{ { u"ResponseId"_s, id } };
    parcel.SetEncryptKey(TestNode::Key);
    for (const TParcel::Named &each : goods) {
        if (each.value.typeId() == QMetaType::QString)
            parcel.PutEncryptStringGoods(each.name, each.value.toString().toUtf8());
        else
            parcel.set(each.name, each.value);
    }
    return parcel;
}

void UserSessionTest::init()
{
    node = std::make_unique<TestNode>();
    session = std::make_unique<TUserSession>();
    aim(*session, node->ports);
    m_events.clear();
    session->OnLoginSuccess = [this] { m_events += u"in "; };
    session->OnLoginFail = [this] { m_events += u"fail "; };
    session->OnLogoutSuccess = [this] { m_events += u"out "; };
    session->OnDisconnect = [this] { m_events += u"disconnect "; };
    session->OnUserSupplant = [this] { m_events += u"supplant "; };
}

void UserSessionTest::cleanup()
{
    // The session goes first, while the node it talks to still stands.
    session.reset();
    node.reset();
}

void UserSessionTest::answerMessage(int requestId, const TParcel &answer)
{
    // The rule outlives this call, so id and answer are captured by copy. Requests with another id
    // get an empty parcel, which means no answer.
    node->answerMessages(
        [=](const TParcel &message) { return message.integer(u"RequestId") == requestId ? answer : TParcel(); });
}

void UserSessionTest::logsInAndOut()
{
    QVERIFY(session->Connect());
    answerMessage(1,
        notice(1,
            { { u"ProcessResult"_s, true }, { u"SessionId"_s, qint64(5) }, { u"PublicSessionId"_s, qint64(6) },
                { u"UserName"_s, u"Anna"_s }, { u"UserType"_s, 2 } }));
    QVERIFY(session->Login());
    QCOMPARE(
        goodsOf(node->messages().last()), u"RequestId:6=1 UserId:32=*anna UserPassword:32=*secret NodeId:32=*Node1"_s);
    QCOMPARE(session->UserName + QString::number(session->UserType), u"Anna2"_s);
    const qsizetype asked = node->messages().size();
    // A second login while logged in sends nothing, yet reports success again; hence the two words
    // below.
    QVERIFY(session->Login());
    QCOMPARE(node->messages().size(), asked);
    QCOMPARE(events(), u"in in "_s);

    // Tasks for the session's own node carry SessionId 5, those for another node PublicSessionId
    // 6.
    for (const auto &[target, id] : { std::pair{ u"Node1"_s, 5 }, { u"Node2"_s, 6 } }) {
        TParcel task;
        session->PutAuthInfo(task, target);
        QCOMPARE(goodsOf(task), u"SessionId:7=%1"_s.arg(id));
        QCOMPARE(task.GetEncryptStringGoods(u"RequestUserId"), "anna@Node1");
    }
    session->UserHeartbeatInterval = 10;
    QTRY_COMPARE(goodsOf(node->messages().last()), u"RequestId:6=2 SessionId:7=5"_s);

    answerMessage(3, notice(3));
    // A heartbeat after the logout would become the last message and spoil the comparison, so the
    // interval goes up first.
    session->UserHeartbeatInterval = 150;
    QVERIFY(session->Logout());
    QCOMPARE(goodsOf(node->messages().last()), u"RequestId:6=3 SessionId:7=5 _ConnectionId:7=77"_s);
    QCOMPARE(events(), u"out disconnect "_s);
}

void UserSessionTest::tellsWhyItCannotLogIn()
{
    QVERIFY(!session->Login());
    QCOMPARE(session->LastError(), u"02001-Not connected before user login."_s);
    QVERIFY(session->Connect());
    answerMessage(1, notice(1, { { u"ProcessResult"_s, false }, { u"FailReason"_s, u"locked"_s } }));
    QVERIFY(!session->Login());
    QCOMPARE(session->LastError(), u"01001-locked"_s);
    QVERIFY(!session->Connected);
    QVERIFY(session->Connect());
    // With no answer the login ends when LoginLimit runs out, kept short here.
    node->answerMessages({});
    session->LoginLimit = 50ms;
    QVERIFY(!session->Login());
    QCOMPARE(session->LastError(), u"02003-Login timeout."_s);
    QVERIFY(!session->Connected);
    // The first attempt had no connection to lose; the other two report the disconnect before the
    // failure.
    QCOMPARE(events(), u"fail disconnect fail disconnect fail "_s);
}

void UserSessionTest::keepsItsBookOfNodes()
{
    QVERIFY(session->Connect());
    QStringList heard;
    session->MessageBroker = [&](const TParcel &message, const QString &from) {
        heard += QString::number(message.integer(u"ResponseId")) + from;
    };
    const auto book = [&] {
        QStringList all;
        for (const TNodeAddressRecord &entry : session->Nodes.all())
            all += entry.NodeId + u' ' + entry.NodeAddress + u' ' + entry.IpAddress;
        return all.join(u", "_s);
    };
    const auto send = [&](int id, const QList<TParcel::Named> &goods) { node->sendMessage(notice(id, goods)); };
    send(6, { { u"NodeId"_s, u"A"_s }, { u"NodeAddress"_s, u"10.0.0.1"_s }, { u"NodeTaskPort"_s, 12 } });
    send(6, { { u"NodeId"_s, u"B"_s }, { u"NodeAddress"_s, u"0.0.0.0"_s } });
    send(6, { { u"NodeId"_s, u"C"_s }, { u"NodeAddress"_s, u"10.0.0.3"_s } });
    // Finds A by "a", so the case of ids does not count, and renames it.
    send(7, { { u"OldNodeId"_s, u"a"_s }, { u"NodeId"_s, u"A2"_s }, { u"NodeAddress"_s, u"10.0.0.9"_s } });
    send(8, { { u"NodeId"_s, u"C"_s } });
    // Serves as a marker: notices are handled in order, so once the broker hears 11 the book is
    // settled. The exact comparison also shows that 6, 7 and 8 do not reach the broker.
    send(11, {});
    QTRY_COMPARE(heard, QStringList{ u"11system@Node1"_s });
    QCOMPARE(book(), u"A2 10.0.0.9 0.0.0.0, B 0.0.0.0 0.0.0.0"_s);
    send(9, {});
    // Notice 9 has dropped B, the entry at 0.0.0.0. This one is the next marker, and its
    // FromUserId takes the place of system@Node1.
    send(5, { { u"FromUserId"_s, u"bert"_s } });
    QTRY_COMPARE(heard.last(), u"5bert"_s);
    QCOMPARE(book(), u"A2 10.0.0.9 0.0.0.0"_s);
}

void UserSessionTest::endsWhenSupplanted()
{
    QVERIFY(session->Connect());
    node->sendMessage(notice(12));
    QTRY_VERIFY(!session->Connected);
    QCOMPARE(events(), u"supplant disconnect "_s);
}

void UserSessionTest::registersAtOnceOrNotAtAll()
{
    // Nothing is sent, so Connect fails after ConnectTimeout. The registration with ConnectionId 0
    // below does arrive, but is refused.
    node->setRegistration({});
    session->ConnectTimeout = 1;
    QVERIFY(!session->Connect());
    QVERIFY(session->LastError().startsWith(u"01003-"));
    TParcel registration = TestNode::registration();
    registration.set(u"ConnectionId"_s, qint64(0));
    node->setRegistration(registration);
    QVERIFY(!session->Connect());
    QCOMPARE(session->LastError(), u"01006-No connectionid received."_s);
}

QTEST_GUILESS_MAIN(UserSessionTest)
#include "UserSessionTest.moc"
