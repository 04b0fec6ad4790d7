#pragma once

#include "exchange/nodes/SocketPool.h"
#include "exchange/nodes/UserConnection.h"

// The road of every task: a parcel goes to a node, a parcel comes back.

struct CommitResult
{
    bool done = false;
    QByteArray reply = {}; // the form of the parcel that came back
    QString error = {};

    explicit operator bool() const { return done; }
};

// The connections to nodes that tasks have left open.
TSocketPool &SPool();

CommitResult RemoteExecute(TUserConnection &connection, const QString &targetNodeId, const TParcel &task, int timeout,
    bool allowRedirect = false);
// Through the user node.
CommitResult ProxyExecute(TUserConnection &connection, const QString &targetNodeId, const TParcel &task, int timeout);
// The one or the other, as the connection has it.
CommitResult CommitTask(TUserConnection &connection, const QString &targetNodeId, const TParcel &task, int timeout,
    bool allowRedirect = false);

// A request and a reply behind their lengths, as the root node tells addresses.
CommitResult RemoteExecute2(
    const QString &ip, int port, const QByteArray &request, std::chrono::seconds limit = std::chrono::seconds(60));

// Lets a node send a request to a web server.
bool ProxyHttpPost(bool isAsync, TUserConnection &connection, const QString &targetNodeId, const QString &url,
    const QString &contentType, const QByteArray &input, int timeout, QByteArray &output, QString &error);

// Nothing when it can't be done.
std::optional<QByteArray> CompressStream(const QString &mode, const QByteArray &plain);
std::optional<QByteArray> DecompressStream(const QString &mode, const QByteArray &packed);

void CloseUserConnSockets(const TUserConnection &connection);

// The kind of an exception and its text, as error texts tell it.
QString described(const std::exception &fault);
