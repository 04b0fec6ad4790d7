#include "exchange/nodes/UserSession.h"

#include "exchange/nodes/TaskCommit.h"

using namespace Qt::StringLiterals;

enum Request { LoginRequest = 1, HeartbeatRequest = 2, LogoutRequest = 3 };

enum Notice {
    LoginReply = 1,
    HeartbeatReply = 2,
    LogoutReply = 3,
    UserMessage = 4,
    NodeAdded = 6,
    NodeChanged = 7,
    NodeRemoved = 8,
    Purge = 9,
    NodeOffline = 10,
    Supplanted = 12,
    LastSystemNotice = 20,
    Registration = 9999,
};

TUserSession::TUserSession(QObject *parent)
    : TUserConnection(Build::Library, parent)
{
    ConnectTimeout = 30;
}

void TUserSession::PutAuthInfo(TParcel &task, const QString &targetNodeId) const
{
    if (!UserLogin) {
        TUserConnection::PutAuthInfo(task, targetNodeId);
        return;
    }
    const bool atUserNode = sameName(targetNodeId, UserNodeId());
    task.SetEncryptKey(toCodePage(TransferKey()));
    put(task,
        { { u"SystemFlag"_s, u"Task_Request"_s, TaskGoods::Secret },
            { u"RequestUserId"_s, UserId() + u'@' + UserNodeId(), TaskGoods::Secret },
            { u"SessionId"_s, atUserNode ? SessionId.load() : PublicSessionId.load() } });
}

bool TUserSession::openMessages()
{
    const bool opened
        = openLink() && waitFor([this] { return Connected || !hasLink(); }, std::chrono::seconds(ConnectTimeout));
    if (opened && Connected && ConnectionId != 0)
        return true;
    const bool registered = Connected;
    Connected = false;
    endThread();
    return registered ? fail(u"01006"_s, u"No connectionid received."_s)
                      : fail(u"01003"_s, u"Connect to server [%1:%2] failed."_s.arg(UserNodeIP()).arg(UserNodeMsgPort));
}

void TUserSession::teardown()
{
    UserLogin = false;
    SessionId = 0;
    m_answered = true;
    TUserConnection::teardown();
}

void TUserSession::tell(const std::function<void()> &event) const
{
    if (event && !IsTaskExecuting)
        event();
}

bool TUserSession::loginFails(const QString &code, const QString &text)
{
    if (!code.isEmpty())
        fail(code, text);
    Disconnect();
    if (OnLoginFail)
        OnLoginFail();
    return false;
}

bool TUserSession::Login()
{
    if (InServerPlugin())
        return loginFails(u"02001"_s, u"Not supported in server plugin."_s);
    if (!Connected)
        return loginFails(u"02001"_s, u"Not connected before user login."_s);
    if (!UserLogin) {
        TParcel request = messageRequest(LoginRequest);
        put(request,
            { { u"UserId"_s, UserId(), TaskGoods::Secret }, { u"UserPassword"_s, UserPassword(), TaskGoods::Secret },
                { u"NodeId"_s, UserNodeId(), TaskGoods::Secret } });
        m_answered = false;
        if (!PushRequest(request))
            return loginFails(u"02004"_s, u"Request queue full."_s);
        if (!waitFor([this] { return m_answered; }, LoginLimit))
            return loginFails(u"02003"_s, u"Login timeout."_s);
        if (!UserLogin)
            return loginFails({}, {}); // the answer has told why
    }
    if (OnLoginSuccess)
        OnLoginSuccess();
    return true;
}

bool TUserSession::Logout()
{
    if (InServerPlugin())
        return false;
    if (UserLogin) {
        TParcel request = messageRequest(LogoutRequest);
        put(request, { { u"SessionId"_s, SessionId.load() }, { u"_ConnectionId"_s, ConnectionId.load() } });
        m_answered = false;
        if (PushRequest(request))
            waitFor([this] { return m_answered; }, LogoutLimit);
        UserLogin = false;
    }
    if (OnLogoutSuccess)
        OnLogoutSuccess();
    return Disconnect();
}

bool TUserSession::SendHeartbeat()
{
    if (InServerPlugin())
        return false;
    if (!UserLogin)
        return SendAddrQuery();
    TParcel request = messageRequest(HeartbeatRequest);
    put(request, { { u"SessionId"_s, SessionId.load() } });
    if (!PushRequest(request))
        return false;
    tell(OnHeartbeatSent);
    return true;
}

void TUserSession::beat() { SendHeartbeat(); }

bool TUserSession::PrepostData(const QString &data, QString &dataName)
{
    const auto reply
        = runTask(159, { { u"ConnectionId"_s, ConnectionId.load() }, { u"PrepostData"_s, data, TaskGoods::Ansi } });
    if (reply)
        dataName = fromCodePage(reply->GetAnsiStringGoods(u"DataName"));
    return reply.has_value();
}

void TUserSession::takeLogin(const TParcel &reply)
{
    m_answered = true;
    if (!reply.GetBooleanGoods(u"ProcessResult")) {
        fail(u"01001"_s, secretText(reply, u"FailReason"));
        return;
    }
    takeNodeState(reply);
    SessionId = reply.GetInt64Goods(u"SessionId");
    UserName = secretText(reply, u"UserName");
    UserType = reply.GetIntegerGoods(u"UserType");
    UserAttr = secretText(reply, u"UserAttr");
    UserDesc = secretText(reply, u"UserDesc");
    UserLogin = true;
}

void TUserSession::takeNode(const QString &id, const TParcel &notice)
{
    Nodes.change(id, [&](TNodeAddressRecord &node) {
        node = { .NodeId = secretText(notice, u"NodeId"),
            .NodeName = secretText(notice, u"NodeName"),
            .NodeType = notice.GetIntegerGoods(u"NodeType"),
            .NodeAddress = secretText(notice, u"NodeAddress"),
            .MsgPort = notice.GetIntegerGoods(u"NodeMsgPort"),
            .TaskPort = notice.GetIntegerGoods(u"NodeTaskPort"),
            .WebPort = notice.GetIntegerGoods(u"NodeWebPort"),
            .WsPort = notice.GetIntegerGoods(u"NodeWsPort"),
            .IpAddress = u"0.0.0.0"_s,
            .LastActiveDateTime = QDateTime::currentDateTime().addDays(-1) };
    });
}

void TUserSession::take(const TParcel &response)
{
    constexpr int purgeAfter = 180;
    const int id = response.GetIntegerGoods(u"ResponseId");
    switch (id) {
    case LoginReply:
        takeLogin(response);
        break;
    case HeartbeatReply:
        heard();
        if (response.GetBooleanGoods(u"ProcessResult")) {
            takeNodeState(response);
            tell(OnNABArrived);
        }
        tell(OnHeartbeatOk);
        break;
    case LogoutReply:
        m_answered = true;
        UserLogin = false;
        break;
    case NodeAdded:
        takeNode(secretText(response, u"NodeId"), response);
        break;
    case NodeChanged:
        takeNode(secretText(response, u"OldNodeId"), response);
        break;
    case NodeRemoved:
        Nodes.remove([gone = secretText(response, u"NodeId")](
                         const TNodeAddressRecord &node) { return sameName(node.NodeId, gone); });
        break;
    case Purge:
        Nodes.remove([oldest = QDateTime::currentDateTime().addSecs(-purgeAfter)](const TNodeAddressRecord &node) {
            return !isAddress(node.NodeAddress) && node.LastActiveDateTime < oldest;
        });
        break;
    case NodeOffline:
        Nodes.change(secretText(response, u"OfflineNodeId"), [](TNodeAddressRecord &node) {
            node.IpAddress = u"0.0.0.0"_s;
            node.LastActiveDateTime = QDateTime::currentDateTime().addDays(-1);
        });
        break;
    case Supplanted:
        UserLogin = false;
        if (OnUserSupplant)
            OnUserSupplant();
        Disconnect();
        break;
    case Registration:
        TUserConnection::take(response);
        tell(OnNABArrived);
        break;
    default:
        if (id > NodeOffline && id <= LastSystemNotice)
            passMessage(response, u"system@"_s + UserNodeId());
        else if (id == UserMessage || id == UserMessage + 1)
            passMessage(response);
        else
            TUserConnection::take(response);
    }
}
