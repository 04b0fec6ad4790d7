#pragma once

#include "shared/middleware/UserConnection.h"

#include <QThreadPool>

// Whether the client reaches a network of nodes, and how: MEDOVAQ8.sys in the folder of its settings. A new
// installation works alone.
struct MiddlewareSettings
{
    int IsNoConnectRemoteCloud = 0; // 1: connect at the start
    QString TransferKey = TUserConnection::DefaultTransferKey;
    QString RootNodeId;
    QString RootNodeAddress;
    int NodeAddressingPort = 5880;
    QString UserNodeId;
    QString UserNodeAddress;
    int UserNodeMsgPort = 5882;
    int UserNodeTaskPort = 5881;
    QString ModuleConfigFile;
    QString UserNodeDataBaseID;
    QString RootNodeDataBaseID;
    int RemotingProxy = 0;
    // As whom the client logs in at the user node. Files may leave it out.
    QString UserId;
    QString UserPassword;

    // What the secrets in the file are enciphered with; the program has it from its own settings.
    static inline QByteArray FileKey;

    // Throws ParcelError when the file isn't there or isn't sound.
    static MiddlewareSettings read(const QString &folder);
    bool write(const QString &folder) const;
    // For the installation: writes the file unless there is one.
    static bool prepare(const QString &folder);
};

// The client's connection to its nodes, with the databases behind them:
//
//     ClientMiddleware middleware;
//     middleware.start(dataFolder(), showInfoBox);
//
// Without a connection the client works on; what needs one says so.
class ClientMiddleware
{
public:
    using ShowInfoBox = std::function<void(const QString &text, const QString &caption)>;

    TUserConnection UserConn{ TUserConnection::Build::Client };
    QString UserNodeDataBaseID;
    QString RootNodeDataBaseID;
    QThreadPool Questions; // to nodes, of windows that live on meanwhile

    ClientMiddleware();
    ~ClientMiddleware();
    bool start(const QString &folder, const ShowInfoBox &show); // whether it is connected
};
