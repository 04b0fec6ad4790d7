#include "exchange/nodes/NetworkUtilities.h"
#include "exchange/nodes/TaskCommit.h"
#include "exchange/parcel/Errors.h"

#include <QRandomGenerator>

using namespace Qt::StringLiterals;

void TUserConnection::PutAuthInfo(TParcel &task, const QString &targetNodeId) const
{
    const bool atUserNode = sameName(targetNodeId, UserNodeId());
    const qint64 session = PublicSessionId;
    task.SetEncryptKey(toCodePage(TransferKey()));
    put(task,
        { { u"SystemFlag"_s, u"Task_Request"_s, TaskGoods::Secret },
            { u"RequestUserId"_s, UserId() + u"@Abs_Root_Node"_s, TaskGoods::Secret } });
    if (atUserNode || session == 0)
        put(task,
            { { u"_Admin_Id"_s, UserId(), TaskGoods::Secret },
                { u"_Admin_Password"_s, UserPassword(), TaskGoods::Secret } });
    if (session != 0 && (!atUserNode || LoadBalanceEnabled))
        task.PutInt64Goods(u"PublicSessionId"_s, session);
}

bool TUserConnection::CheckSystemUser(const QString &userId, const QString &password)
{
    constexpr int task = 999;
    const bool alone = ConnectMode == cmClose; // there was no registration
    IsRefused = !Connected && ConnectionId != 0; // registered under another key
    if (trimmedName(UserNodeId()).isEmpty() || (!Connected && !alone))
        return fail(taskCode(task, 1), u"System not ready to execute."_s);
    TParcel parcel;
    parcel.SetEncryptKey(toCodePage(TransferKey()));
    put(parcel,
        { { u"SystemFlag"_s, u"Task_Request"_s, TaskGoods::Secret },
            { u"RequestUserId"_s, userId + u'@' + UserNodeId(), TaskGoods::Secret }, { u"TaskId"_s, task },
            { u"UserId"_s, userId, TaskGoods::Secret }, { u"UserPassword"_s, password, TaskGoods::Secret } });
    if (alone)
        parcel.set(u"FetchNodeList"_s, true);
    const CommitResult result = RemoteExecute(*this, UserNodeId, parcel, ConnectTimeout);
    if (!result)
        return fail(taskCode(task, 3), u"RemoteExecute fails: "_s + result.error);
    if (!parcel.LoadFromStream(result.reply) || parcel.isEmpty())
        return fail(taskCode(task, 5), u"Invalid response data."_s);
    IsRefused = !parcel.GetBooleanGoods(u"ProcessResult");
    if (IsRefused)
        return fail(taskCode(task, 4), u"Invalid userid or password."_s);
    if (alone) {
        takeNodeState(parcel);
        Connected = true;
    }
    return true;
}

// Nothing when the task failed, was refused, or came back without an answer.
std::optional<TParcel> TUserConnection::runTask(int id, const QList<TaskGoods> &goods, bool keepsNodeError)
{
    constexpr int timeout = 60;
    if (UserNodeId().isEmpty() || !Connected) {
        fail(taskCode(id, 1), u"System not ready to execute."_s);
        return {};
    }
    TParcel parcel;
    try {
        PutAuthInfo(parcel, UserNodeId);
        put(parcel, { { u"TaskId"_s, id } });
        put(parcel, goods);
    } catch (const ParcelError &) {
        fail(taskCode(id, 2), u"Generate request parcel exception."_s);
        return {};
    }
    const CommitResult result = RemoteExecute(*this, UserNodeId, parcel, timeout);
    if (!result) {
        fail(taskCode(id, 3), u"RemoteExecute fails."_s);
        return {};
    }
    if (!parcel.LoadFromStream(result.reply) || parcel.isEmpty())
        return {};
    if (parcel.GetBooleanGoods(u"ProcessResult"))
        return parcel;
    if (keepsNodeError)
        fail(secretText(parcel, u"ErrorCode"), secretText(parcel, u"ErrorText"));
    return {};
}

static TaskGoods connectionId(const TUserConnection &connection)
{
    return { u"ConnectionId"_s, connection.ConnectionId.load() };
}

bool TUserConnection::BindIntProp(int value)
{
    return runTask(115, { connectionId(*this), { u"IntProp"_s, value } }, false).has_value();
}

bool TUserConnection::BindStrProp(const QString &value)
{
    return runTask(116, { connectionId(*this), { u"StrProp"_s, value, TaskGoods::Ansi } }).has_value();
}

bool TUserConnection::ClearIntProp() { return runTask(122, { connectionId(*this) }).has_value(); }

bool TUserConnection::ClearStrProp() { return runTask(123, { connectionId(*this) }).has_value(); }

bool TUserConnection::BindRoleId(const QString &roleId)
{
    return runTask(150, { connectionId(*this), { u"RoleId"_s, roleId, TaskGoods::Ansi } }).has_value();
}

bool TUserConnection::ClearRoleId() { return runTask(153, { connectionId(*this) }).has_value(); }

bool TUserConnection::RefreshNodeList()
{
    const auto reply = runTask(195, {});
    if (!reply)
        return false;
    takeNodeState(*reply);
    if (OnHeartbeat)
        OnHeartbeat();
    return true;
}

bool TUserConnection::CLBQuery(const QString &host, int webPort, TNodeRecord &bestNode, const QString &extName)
{
    struct Candidate
    {
        int score;
        TNodeRecord node;
    };
    const QString port = webPort == 80 ? QString() : u":%1"_s.arg(webPort);
    TJSonArray answer;
    QString error;
    if (!JsonCall(
            u"http://"_s + host + port + u"/common/clbgateway"_s + extName, { { u"TaskId"_s, 9 } }, answer, error))
        return fail(u"10000"_s, error);

    QList<Candidate> candidates;
    int best = std::numeric_limits<int>::min();
    for (const TJSonValue &value : answer) {
        if (!value.object())
            continue;
        const TJSon &node = *value.object();
        const TNodeRecord read{ .NodeId = node.OptString(u"NodeId"),
            .NodeAddress = node.OptString(u"NodeAddress"),
            .MsgPort = node.OptInt(u"MsgPort"),
            .TaskPort = node.OptInt(u"TaskPort"),
            .WebPort = node.OptInt(u"WebPort"),
            .WsPort = node.OptInt(u"WsPort"),
            .Weight = node.OptInt(u"Weight"),
            .Connections = node.OptInt(u"Connections"),
            .WebSessions = node.OptInt(u"WebSessions"),
            .WsSessions = node.OptInt(u"WsSessions") };
        const int score = read.Weight * 100 - read.Connections - read.WebSessions - read.WsSessions;
        candidates.append({ score, read });
        best = qMax(best, score);
    }
    constexpr int tolerance = 20;
    candidates.removeIf([&](const Candidate &each) { return each.score < best - tolerance; });
    if (candidates.isEmpty())
        return fail(u"10001"_s, u"No balance node found."_s);
    bestNode = candidates[QRandomGenerator::global()->bounded(int(candidates.size()))].node;
    m_fault.take();
    return true;
}
