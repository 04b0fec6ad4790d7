#pragma once

#include "exchange/nodes/UserConnection.h"

#include <QThread>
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

// The client's connection to its nodes, with the databases behind them. It is made in a thread of its own, so that no
// window waits for a node, and made again when it was lost. Without one the client works on; what needs it says so.
class ClientMiddleware
{
public:
    static inline std::chrono::milliseconds Pause{ 30'000 }; // from one attempt to the next

    TUserConnection UserConn{ TUserConnection::Build::Client }; // its events come in that thread
    QString UserNodeDataBaseID;
    QString RootNodeDataBaseID;
    QThreadPool Questions; // to nodes, of windows that live on meanwhile

    ClientMiddleware();
    ~ClientMiddleware();

    void start(const MiddlewareSettings &settings); // when they ask for a connection
    void stop();
    bool isRunning() const { return m_thread != nullptr; }
    bool hasFailed() const { return m_hasFailed; } // the last attempt
    bool isRefused() const { return m_isRefused; } // it failed at user name, password or key

private:
    void keepConnected();

    std::unique_ptr<QThread> m_thread;
    std::atomic<bool> m_hasFailed = false, m_isRefused = false;
};
