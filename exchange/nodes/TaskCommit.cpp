#include "exchange/nodes/TaskCommit.h"

#include "exchange/nodes/HttpExchange.h"
#include "exchange/parcel/Compression.h"
#include "exchange/parcel/Errors.h"
#include "exchange/parcel/Fish.h"

#include <QThread>
#include <cxxabi.h>

using namespace Qt::StringLiterals;

constexpr char ProxyMark = 1;

TSocketPool &SPool()
{
    static TSocketPool pool({ .SendBufferSize = 32768, .ReceiveBufferSize = 32768 });
    return pool;
}

static CommitResult failed(const QString &error) { return { .error = error }; }

static QByteArray requestHead(const TUserConnection &connection, qsizetype length, int timeout, bool allowRedirect)
{
    const int port = connection.UserNodeTaskPort;
    return "POST / HTTP/1.1\r\nConnection: Keep-Alive\r\nHost: " + connection.UserNodeAddress().toLatin1()
        + (port == 80 ? QByteArray() : ':' + QByteArray::number(port))
        + "\r\nContent-Length: " + QByteArray::number(length) + "\r\nContent-Type: application/parcel"
        + (allowRedirect ? "" : "_nr") + (connection.PacketEncrypt ? "\r\nX_Packeting: Yes" : "")
        + "\r\nConnection: Keep-Alive\r\nX_Timeout: " + QByteArray::number(timeout) + "\r\n\r\n";
}

static TFish cipherOf(const TUserConnection &connection)
{
    TFish cipher;
    cipher.InitialiseString(toCodePage(connection.TransferKey()));
    return cipher;
}

// What callers know of a failure is its number.
enum CommitError { None = 0, BadStatus = 2, NoRequest = 3, NoProxyRequest = 4, Exception = 5, NoExchange = 6 };

static CommitError exchange(const TUserConnection &connection, int socket, QByteArray body, int timeout,
    bool allowRedirect, CommitError withoutRequest, QByteArray &reply)
{
    const bool enciphered = connection.PacketEncrypt;
    try {
        if (enciphered)
            body = cipherOf(connection).EncMemory(body);
    } catch (const std::exception &) {
        return withoutRequest;
    }
    const QByteArray head = requestHead(connection, body.size(), timeout, allowRedirect);
    try {
        HttpReply answer = httpExchange(socket, head, body, { std::chrono::seconds(timeout) });
        if (answer.fault != HttpReply::None)
            return NoExchange;
        reply = enciphered ? cipherOf(connection).DecMemory(answer.content) : answer.content;
        return answer.status == 200 ? None : BadStatus;
    } catch (const std::exception &) {
        return Exception;
    }
}

static CommitResult commit(TUserConnection &connection, const TUserConnection::Place &node, const QByteArray &body,
    int timeout, bool allowRedirect, CommitError withoutRequest)
{
    int socket = SPool().AllocSocket(node.address, node.taskPort);
    if (socket < 0)
        return failed(u"Connect to %1:%2 fails."_s.arg(node.address).arg(node.taskPort));
    const bool isOwnThread = QThread::currentThread() == connection.thread();
    if (isOwnThread)
        connection.IsTaskExecuting = true;
    CommitResult result;
    const CommitError error = exchange(connection, socket, body, timeout, allowRedirect, withoutRequest, result.reply);
    if (isOwnThread)
        connection.IsTaskExecuting = false;
    if (error >= Exception)
        SPool().FreeAndCloseSocket(socket);
    else
        SPool().FreeSocket(socket);
    if (error != None)
        return failed(u"Error code: %1"_s.arg(int(error)));
    result.done = true;
    return result;
}

static CommitResult callHost(const TUserConnection &connection, const QByteArray &request, int timeout)
{
    CommitResult result;
    result.done = connection.Host().CallServiceTask(request, timeout, result.reply);
    return result;
}

CommitResult RemoteExecute(
    TUserConnection &connection, const QString &targetNodeId, const TParcel &task, int timeout, bool allowRedirect)
{
    if (connection.InServerPlugin() && sameName(targetNodeId, connection.UserNodeId()))
        return callHost(connection, task.SaveToString(), timeout);
    const auto node = connection.LocateNode(targetNodeId);
    if (!node)
        return failed(u"Locate target node fails."_s);
    return commit(connection, *node, task.SaveToString(), timeout, allowRedirect, NoRequest);
}

CommitResult ProxyExecute(TUserConnection &connection, const QString &targetNodeId, const TParcel &task, int timeout)
{
    const QByteArray request = task.SaveToString() + ProxyMark + toCodePage(targetNodeId);
    if (connection.InServerPlugin())
        return callHost(connection, request, timeout);
    const auto node = connection.LocateNode(connection.UserNodeId);
    return node ? commit(connection, *node, request, timeout, false, NoProxyRequest) : CommitResult();
}

CommitResult CommitTask(
    TUserConnection &connection, const QString &targetNodeId, const TParcel &task, int timeout, bool allowRedirect)
{
    if (connection.RemotingProxy && !sameName(targetNodeId, connection.UserNodeId()))
        return ProxyExecute(connection, targetNodeId, task, timeout);
    return RemoteExecute(connection, targetNodeId, task, timeout, allowRedirect);
}

static QString receiveBehindLength(int socket, QByteArray &reply, Deadline deadline)
{
    constexpr qsizetype lengthSize = 4;
    constexpr quint32 least = 12;
    constexpr quint32 most = 32 * 1024 * 1024;
    constexpr qsizetype piece = 32 * 1024;
    quint32 length = 0;
    while (reply.size() < lengthSize + length || length == 0) {
        switch (receiveSome(socket, reply, piece, deadline)) {
        case Ready::Yes:
            break;
        case Ready::Late:
            return u"Timeout to receive response."_s;
        case Ready::Broken:
            return u"Socket error."_s;
        }
        if (reply.size() < lengthSize)
            continue;
        length = numberIn<quint32>(reply);
        if (length < least || length > most)
            return u"Invalid data length."_s;
    }
    reply = reply.sliced(lengthSize, length);
    return {};
}

CommitResult RemoteExecute2(const QString &ip, int port, const QByteArray &request, std::chrono::seconds limit)
{
    int socket = SPool().AllocSocket(ip, port);
    if (socket < 0)
        return failed(u"Connect to server failed."_s);
    CommitResult result;
    if (sendAll(socket, request, {}, Clock::now() + limit) != Ready::Yes)
        result.error = u"Send request fails."_s;
    else
        result.error = receiveBehindLength(socket, result.reply, Clock::now() + limit);
    result.done = result.error.isEmpty();
    if (result.done)
        SPool().FreeSocket(socket);
    else
        SPool().FreeAndCloseSocket(socket);
    return result;
}

bool ProxyHttpPost(bool isAsync, TUserConnection &connection, const QString &targetNodeId, const QString &url,
    const QString &contentType, const QByteArray &input, int timeout, QByteArray &output, QString &error)
{
    const QString headers = u"Content-Length: %1\r\nConnection: close\r\n"_s.arg(input.size());
    TParcel task;
    try {
        connection.PutAuthInfo(task, targetNodeId);
        put(task,
            { { u"TaskId"_s, 168 }, { u"AsyncCall"_s, isAsync }, { u"IsHttps"_s, false },
                { u"Url"_s, url, TaskGoods::Secret }, { u"Method"_s, u"POST"_s, TaskGoods::Secret },
                { u"RequestHeaders"_s, headers, TaskGoods::Secret },
                { u"RequestContentType"_s, contentType, TaskGoods::Secret }, { u"RequestData"_s, input } });
    } catch (const ParcelError &) {
        return false;
    }
    const CommitResult result = CommitTask(connection, targetNodeId, task, timeout);
    TParcel reply;
    if (!result)
        error = u"Communication error on commit task."_s;
    else if (!reply.LoadFromStream(result.reply) || reply.isEmpty())
        error = u"Load response data to parcel fails."_s;
    else if (!reply.GetBooleanGoods(u"ProcessResult"))
        error = u"Fails on remote executing."_s;
    else {
        output = reply.GetBinaryGoods(u"ResponseData");
        return true;
    }
    return false;
}

std::optional<QByteArray> CompressStream(const QString &mode, const QByteArray &plain)
{
    try {
        return sameName(mode, u"LZO") ? lzoPacked(plain) : zipped(plain);
    } catch (const std::exception &) {
        return {};
    }
}

std::optional<QByteArray> DecompressStream(const QString &mode, const QByteArray &packed)
{
    if (packed.isEmpty())
        return {};
    return sameName(mode, u"LZO") ? lzoUnpacked(packed) : unzipped(packed);
}

void CloseUserConnSockets(const TUserConnection &connection)
{
    SPool().FreeAndCloseSockets(connection.UserNodeIP, connection.UserNodeTaskPort);
    if (sameName(connection.RootNodeId(), connection.UserNodeId()))
        SPool().FreeAndCloseSockets(connection.UserNodeIP, connection.RootNodeAddressingPort);
}

QString described(const std::exception &fault)
{
    const std::unique_ptr<char, void (*)(void *)> name(
        abi::__cxa_demangle(typeid(fault).name(), nullptr, nullptr, nullptr), std::free);
    return u"[%1]-%2"_s.arg(QString::fromLatin1(name.get()), QString::fromUtf8(fault.what()));
}
