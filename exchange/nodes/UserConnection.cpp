#include "exchange/nodes/UserConnection.h"

#include "exchange/nodes/ConnectionThread.h"
#include "exchange/nodes/NetworkUtilities.h"
#include "exchange/nodes/TaskCommit.h"
#include "exchange/parcel/Errors.h"
#include "exchange/parcel/HexCipher.h"
#include "exchange/parcel/Utilities.h"

#include <QCoreApplication>
#include <QThread>
#include <QTimer>

using namespace Qt::StringLiterals;

constexpr int Registration = 9999; // asked for and answered under this number, also as heartbeat

TUserConnection::TUserConnection(Build build, QObject *parent)
    : QObject(parent)
    , m_build(build)
{
}

TUserConnection::TUserConnection(const TParcel &host, QObject *parent)
    : QObject(parent)
    , m_build(Build::Library)
    , m_host(host)
{
    ConnectTimeout = 30;
}

TUserConnection::~TUserConnection() { close(); }

void TUserConnection::close()
{
    OnDisconnect = {};
    OnHeartbeat = {};
    Disconnect();
    endThread();
}

QString TUserConnection::SDKVersion() const { return m_build == Build::Client ? u"5.2.3.8"_s : u"5.1.8.5"_s; }

bool TUserConnection::fail(const QString &code, const QString &text)
{
    m_fault.set(code, text);
    return false;
}

bool TUserConnection::connectFails(const QString &code, const QString &text)
{
    if (!code.isEmpty())
        fail(code, text);
    m_connecting = false;
    if (OnConnectFail)
        OnConnectFail();
    return false;
}

bool TUserConnection::waitFor(const std::function<bool()> &condition, std::chrono::milliseconds limit)
{
    QTimer timer;
    timer.setSingleShot(true);
    timer.start(limit);
    while (!condition() && timer.isActive() && !QThread::currentThread()->isInterruptionRequested())
        QCoreApplication::processEvents(QEventLoop::ExcludeUserInputEvents | QEventLoop::WaitForMoreEvents);
    return condition();
}

bool TUserConnection::inBackground(const std::function<bool()> &work)
{
    bool result = false;
    std::atomic<bool> done = false;
    std::thread thread([&] {
        result = work();
        done = true;
        wake();
    });
    while (!done)
        QCoreApplication::processEvents(QEventLoop::ExcludeUserInputEvents | QEventLoop::WaitForMoreEvents);
    thread.join();
    return result;
}

bool TUserConnection::isComplete() const
{
    const auto told = [](const QString &name) { return !trimmedName(name).isEmpty(); };
    return told(RootNodeId) && told(UserNodeId) && told(UserId)
        && (isAddress(RootNodeAddress) || isAddress(UserNodeAddress));
}

bool TUserConnection::Connect()
{
    if (Connected)
        return true;
    if (m_connecting)
        return false;
    m_connecting = true;
    ConnectionId = 0;
    if (!isComplete())
        return connectFails(u"01001"_s, u"Invalid properties of userconnection component."_s);
    if (m_host)
        return connectToHost();
    if (!inBackground([this] { return findUserNode(); }))
        return connectFails(u"01002"_s, u"Addressing user node failed."_s);
    if (ConnectMode == cmKeepAlive && !openMessages())
        return connectFails();
    if (!inBackground([this] { return CheckSystemUser(UserId, UserPassword); })) {
        Connected = false;
        ConnectionId = 0;
        endThread();
        CloseUserConnSockets(*this);
        return connectFails(u"01009"_s, u"Invalid userid or password."_s);
    }
    if (!m_thread)
        startThread(false);
    heard();
    m_thread->startBeat();
    m_connecting = false;
    wake(); // it may have got lost meanwhile
    if (OnConnectSuccess)
        OnConnectSuccess();
    return true;
}

bool TUserConnection::connectToHost()
{
    if (!m_host->IsValidUser(UserId, UserPassword))
        return connectFails(u"010010001"_s, u"Invalid userid or password."_s);
    Connected = true;
    ConnectionId = std::numeric_limits<qint64>::max();
    m_fault.take();
    m_connecting = false;
    if (OnConnectSuccess)
        OnConnectSuccess();
    return true;
}

bool TUserConnection::findUserNode()
{
    if (sameName(RootNodeId(), UserNodeId())) { // one server, by whichever address was given
        if (isAddress(RootNodeAddress))
            UserNodeAddress = RootNodeAddress;
        else
            RootNodeAddress = UserNodeAddress;
    }
    if (isAddress(UserNodeAddress)) {
        ThisNodeDomain = UserNodeAddress;
        UserNodeIP = resolved(UserNodeAddress);
    } else if (const auto place = QueryNodeAddress(UserNodeId)) {
        UserNodeIP = ThisNodeDomain = place->address;
        UserNodeMsgPort = place->msgPort;
    } else {
        return false;
    }
    if (UserNodeIP().isEmpty())
        return false;
    UserNodeAddress = UserNodeIP;
    return true;
}

// The node answers with a registration as soon as it has accepted the connection.
bool TUserConnection::openMessages()
{
    constexpr int attempts = 3;
    for (int attempt = 0; attempt < attempts; ++attempt) {
        if (!openLink()) {
            const bool refused = m_thread->state() == ConnectionThread::Broken;
            endThread();
            fail(u"01003"_s, u"Connect to server [%1:%2] failed."_s.arg(UserNodeIP()).arg(UserNodeMsgPort));
            if (refused && OnDisconnect)
                OnDisconnect();
            return false;
        }
        waitFor([this] { return ConnectionId != 0 || !hasLink(); }, std::chrono::seconds(ConnectTimeout));
        if (ConnectionId != 0 && hasLink()) {
            m_macAddress = GetMacFromIP(LocalIPAddress());
            return true;
        }
        endThread();
        fail(u"01006"_s, m_build == Build::Client ? u"No NAB received."_s : u"No connectionid received."_s);
        QThread::msleep(10);
    }
    Connected = false;
    return false;
}

bool TUserConnection::openLink()
{
    startThread(true);
    waitFor([this] { return m_thread->state() != ConnectionThread::Opening; }, std::chrono::seconds(ConnectTimeout));
    return hasLink();
}

bool TUserConnection::hasLink() const { return m_thread && m_thread->state() == ConnectionThread::Open; }

void TUserConnection::startThread(bool withMessages)
{
    ConnectionThread::Work work;
    work.beat = [this] {
        const auto quiet = std::chrono::round<std::chrono::seconds>(Clock::now() - m_lastActive.load());
        if (quiet.count() < UserHeartbeatInterval - 10)
            return;
        heard();
        beat();
    };
    if (!withMessages) {
        m_thread = std::make_unique<ConnectionThread>(work);
        return;
    }
    work.stateChanged = [this] { wake(); };
    work.nextMessage = [this] {
        const auto request = PopRequest();
        return request ? request->SaveToStringWithLength() : QByteArray();
    };
    work.received = [this, key = toCodePage(TransferKey())](const QByteArray &form) {
        TParcel response;
        if (!response.LoadFromStream(form) || response.isEmpty())
            return false;
        response.SetEncryptKey(key);
        PushResponse(response);
        return true;
    };
    const Deadline opened = Clock::now() + std::chrono::seconds(ConnectTimeout);
    m_thread = std::make_unique<ConnectionThread>(work, UserNodeIP, UserNodeMsgPort, opened);
}

void TUserConnection::wake() { QCoreApplication::postEvent(this, new QEvent(QEvent::User)); }

void TUserConnection::customEvent(QEvent *)
{
    while (const auto response = PopResponse())
        take(*response);
    const bool lost = m_thread && m_thread->state() == ConnectionThread::Broken;
    if (lost && !m_connecting)
        Disconnect();
}

// A task that the thread is waiting for is broken off.
void TUserConnection::endThread()
{
    if (!m_thread)
        return;
    m_thread->stop();
    while (!m_thread->hasEnded()) {
        CloseUserConnSockets(*this);
        QThread::msleep(1);
    }
    m_thread.reset();
    m_requests.clear();
    m_responses.clear();
}

bool TUserConnection::Disconnect()
{
    if (!Connected || m_connecting)
        return true;
    Connected = false;
    teardown();
    if (OnDisconnect)
        OnDisconnect();
    return true;
}

void TUserConnection::teardown()
{
    endThread();
    ConnectionId = 0;
    PublicSessionId = 0;
    Nodes.clear();
    CloseUserConnSockets(*this);
}

QString TUserConnection::LocalIPAddress() const { return m_thread ? m_thread->localAddress() : QString(); }

void TUserConnection::heard() { m_lastActive = Clock::now(); }

std::optional<TUserConnection::Place> TUserConnection::QueryNodeAddress(const QString &nodeId)
{
    if (m_host) {
        Place place;
        const bool found = m_host->QueryNodeAddress(
            nodeId, place.address, place.wsPort, place.webPort, place.msgPort, place.taskPort);
        return found ? std::optional(place) : std::nullopt;
    }
    const auto unknown = [this](const QString &text) {
        m_fault.setText(text);
        return std::nullopt;
    };
    const QString rootIp = resolved(RootNodeAddress);
    if (rootIp.isEmpty())
        return unknown(u"GetIPFromName fails."_s);
    TParcel parcel;
    parcel.SetEncryptKey(toCodePage(TransferKey()));
    put(parcel,
        { { u"SystemFlag"_s, u"Addressing_Request"_s, TaskGoods::Secret }, { u"TaskId"_s, 1 },
            { u"NodeId"_s, nodeId, TaskGoods::Secret } });
    const CommitResult answer = RemoteExecute2(rootIp, RootNodeAddressingPort, parcel.SaveToStringWithLength());
    if (!answer)
        return unknown(u"RemoteExecute2 fails: "_s + answer.error);
    if (!parcel.LoadFromStream(answer.reply) || parcel.isEmpty())
        return unknown(u"Fails return from root node."_s);
    if (!parcel.GetBooleanGoods(u"ProcessResult"))
        return unknown(u"Target node is offline."_s);
    return Place{ .address = sameName(nodeId, RootNodeId()) ? RootNodeAddress() : secretText(parcel, u"IPAddress"),
        .msgPort = parcel.GetIntegerGoods(u"MessagePort"),
        .taskPort = parcel.GetIntegerGoods(u"TaskPort"),
        .webPort = parcel.GetIntegerGoods(u"WebPort"),
        .wsPort = parcel.GetIntegerGoods(u"WsPort") };
}

std::optional<TUserConnection::Place> TUserConnection::LocateNode(const QString &nodeId)
{
    if (m_host) {
        const auto place = QueryNodeAddress(nodeId);
        return place && !place->address.isEmpty() ? place : std::nullopt;
    }
    const int msgPort = UserNodeMsgPort;
    const int taskPort = UserNodeTaskPort;
    if (sameName(nodeId, UserNodeId())) {
        if (!isAddress(UserNodeAddress) && !Connected)
            return {};
        return Place{ UserNodeIP, msgPort, taskPort, ThisWebPort, ThisWsPort };
    }
    if (sameName(nodeId, RootNodeId())) {
        const QString ip = resolved(RootNodeAddress);
        return ip.isEmpty() ? std::nullopt : std::optional(Place{ ip, msgPort, taskPort, RootWebPort, RootWsPort });
    }
    if (const auto known = Nodes.find(nodeId))
        if (const QString ip = resolved(known->NodeAddress); !ip.isEmpty())
            return Place{ ip, known->MsgPort, known->TaskPort, known->WebPort, known->WsPort };
    const auto place = QueryNodeAddress(nodeId);
    if (place)
        Nodes.change(nodeId, [&](TNodeAddressRecord &node) {
            node.IpAddress = place->address;
            node.MsgPort = place->msgPort;
            node.TaskPort = place->taskPort;
            node.WebPort = place->webPort;
            node.WsPort = place->wsPort;
            node.LastActiveDateTime = QDateTime::currentDateTime();
        });
    return place;
}

TParcel TUserConnection::messageRequest(int requestId) const
{
    TParcel request;
    request.SetEncryptKey(toCodePage(TransferKey()));
    put(request, { { u"SystemFlag"_s, u"Message_Request"_s, TaskGoods::Secret }, { u"RequestId"_s, requestId } });
    return request;
}

bool TUserConnection::SendAddrQuery()
{
    if (m_host || !PushRequest(messageRequest(Registration)))
        return false;
    if (OnHeartbeat)
        OnHeartbeat();
    return true;
}

void TUserConnection::beat()
{
    if (ConnectMode == cmKeepAlive)
        SendAddrQuery();
    else
        RefreshNodeList();
}

bool TUserConnection::PushRequest(const TParcel &request)
{
    if (!m_requests.push(request))
        return false;
    if (m_thread)
        m_thread->wake();
    return true;
}

bool TUserConnection::PushResponse(const TParcel &response)
{
    if (!m_responses.push(response))
        return false;
    wake();
    return true;
}

void TUserConnection::take(const TParcel &response)
{
    const int id = response.GetIntegerGoods(u"ResponseId");
    if (id >= 21 && id <= 26)
        passMessage(response);
    else if (id == Registration && response.GetBooleanGoods(u"ProcessResult"))
        takeRegistration(response);
}

void TUserConnection::passMessage(const TParcel &message, const QString &sender)
{
    if (message.GoodsExists(u"P2SP_RPC_Request")) {
        if (RpcBroker)
            RpcBroker(message.GetStringGoods(u"_PluginName"), message);
    } else if (MessageBroker) {
        const QString named = message.GoodsExists(u"FromPluginId") ? u"FromPluginId"_s : u"FromUserId"_s;
        MessageBroker(message, sender.isEmpty() ? secretText(message, named) : sender);
    }
}

// What a reply doesn't tell stays as it was.
void TUserConnection::takeNodeState(const TParcel &reply)
{
    const auto takeOver = [&](QStringView name, auto &value) {
        if (reply.GoodsExists(name))
            value = reply.integer(name);
    };
    takeOver(u"ConnectionId", ConnectionId);
    takeOver(u"PublicSessionId", PublicSessionId);
    takeOver(u"RootWebPort", RootWebPort);
    takeOver(u"RootWsPort", RootWsPort);
    takeOver(u"ThisWebPort", ThisWebPort);
    takeOver(u"ThisWsPort", ThisWsPort);
    takeOver(u"LoadBalanceEnabled", LoadBalanceEnabled);
    if (reply.GoodsExists(u"CompressMode"))
        CompressMode = reply.GetStringGoods(u"CompressMode");
    if (reply.GoodsExists(u"NodeList")) {
        const QString wrong = Nodes.merge(
            reply.GetBinaryGoods(u"NodeList"), reply.GetBinaryGoods(u"PortList"), reply.GetBinaryGoods(u"StatusList"));
        if (!wrong.isEmpty())
            m_fault.setText(wrong);
    }
    heard();
}

// A node can prove that it knows the key.
static bool isVerified(const TParcel &reply, qint64 connectionId, const QByteArray &key)
{
    try {
        return !reply.GoodsExists(u"ConnectionVerifyId")
            || Decrypt(reply.GetAnsiStringGoods(u"ConnectionVerifyId"), QByteArray::number(connectionId)) == key;
    } catch (const ParcelError &) {
        return false;
    }
}

void TUserConnection::takeRegistration(const TParcel &reply)
{
    takeNodeState(reply);
    if (isVerified(reply, ConnectionId, toCodePage(TransferKey())))
        Connected = true;
    else
        Disconnect();
}
