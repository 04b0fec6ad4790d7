#pragma once

#include "exchange/nodes/AddressBook.h"
#include "exchange/nodes/NodeHost.h"
#include "exchange/nodes/ParcelQueue.h"
#include "exchange/nodes/Property.h"
#include "exchange/nodes/Sockets.h"
#include "exchange/nodes/TaskGoods.h"

#include <QObject>
#include <memory>

class ConnectionThread;

// The way of a program into the network of nodes. It knows the root node, which tells where the others are, and the
// user node, where this user is known. Connect() and Disconnect() belong to the thread that made it, and there the
// events come; tasks may be sent through it from any thread.
//
// What fails answers false and leaves a code and a text.
class TUserConnection : public QObject
{
public:
    enum class Build { Library, Client };
    enum TConnectMode {
        cmKeepAlive, // a socket for messages stays open
        cmClose, // tasks only
    };

    explicit TUserConnection(Build build = Build::Library, QObject *parent = nullptr);
    // In a plug-in of a node: the node does itself what else goes over the network.
    explicit TUserConnection(const TParcel &host, QObject *parent = nullptr);
    ~TUserConnection() override;

    // --- where and who; set before Connect() ---
    static inline const QString DefaultTransferKey = QStringLiteral("p39k@2t7v^6-2hb11m&=qy");
    Text<sameText> TransferKey = DefaultTransferKey; // what nodes and programs encipher with
    Text<sameTrimmedName> RootNodeId;
    Text<sameTrimmedName> RootNodeAddress;
    std::atomic<int> RootNodeAddressingPort = 5880;
    Text<sameTrimmedName> UserNodeId;
    Text<sameTrimmedName> UserNodeAddress; // empty: the root node is asked
    std::atomic<int> UserNodeMsgPort = 5882;
    std::atomic<int> UserNodeTaskPort = 5881;
    std::atomic<int> UserHeartbeatInterval = 150; // in seconds, as the next one
    std::atomic<int> ConnectTimeout = 5; // of each wait
    Text<sameName> UserId;
    Text<sameText> UserPassword;
    std::atomic<bool> RemotingProxy = false; // tasks for other nodes go through the user node
    std::atomic<bool> PacketEncrypt = false; // tasks travel enciphered as a whole
    TConnectMode ConnectMode = cmKeepAlive;
    Text<sameText> CompressMode = QStringLiteral("GZIP"); // or LZO; the node may change it

    bool Connect();
    bool Disconnect();

    std::function<void()> OnConnectSuccess;
    std::function<void()> OnConnectFail;
    std::function<void()> OnDisconnect;
    std::function<void()> OnHeartbeat; // comes in another thread

    // Messages that nodes and other users send.
    std::function<void(const TParcel &message, const QString &fromId)> MessageBroker;
    std::function<void(const QString &pluginName, const TParcel &call)> RpcBroker;

    // --- what the node has told ---
    std::atomic<bool> Connected = false;
    std::atomic<bool> IsRefused
        = false; // at the last check of a user: it has answered, but not to this name, password or key
    std::atomic<qint64> ConnectionId = 0;
    std::atomic<qint64> PublicSessionId = 0;
    std::atomic<bool> LoadBalanceEnabled = false;
    std::atomic<bool> IsTaskExecuting = false; // this object's thread waits for a node
    std::atomic<int> RootWebPort = 0;
    std::atomic<int> RootWsPort = 0;
    std::atomic<int> ThisWebPort = 0;
    std::atomic<int> ThisWsPort = 0;
    Text<sameText> UserNodeIP;
    Text<sameText> ThisNodeDomain; // the user node's address as it was before it was looked up
    AddressBook Nodes;

    virtual QString SDKVersion() const;
    bool InServerPlugin() const { return m_host.has_value(); }
    const TAPIObjects &Host() const { return *m_host; }
    QString LocalIPAddress() const;
    QString LocalMacAddress() const { return m_macAddress; }

    struct Place
    {
        QString address = {};
        int msgPort = 0;
        int taskPort = 0;
        int webPort = 0;
        int wsPort = 0;
    };
    std::optional<Place> QueryNodeAddress(const QString &nodeId); // asks the root node
    std::optional<Place> LocateNode(const QString &nodeId);

    // What each task begins with.
    virtual void PutAuthInfo(TParcel &task, const QString &targetNodeId) const;

    // --- tasks of the connection itself, at the user node ---
    bool CheckSystemUser(const QString &userId, const QString &password);
    bool BindIntProp(int value);
    bool BindStrProp(const QString &value);
    bool BindRoleId(const QString &roleId);
    bool ClearIntProp();
    bool ClearStrProp();
    bool ClearRoleId();
    bool RefreshNodeList();

    struct TNodeRecord
    {
        QString NodeId = {};
        QString NodeAddress = {};
        int MsgPort = 0;
        int TaskPort = 0;
        int WebPort = 0;
        int WsPort = 0;
        int Weight = 0;
        int Connections = 0;
        int WebSessions = 0;
        int WsSessions = 0;
    };
    // Asks a gateway which node has the least to do.
    bool CLBQuery(const QString &host, int webPort, TNodeRecord &bestNode, const QString &extName = {});

    // --- messages ---
    bool SendAddrQuery();
    bool PushRequest(const TParcel &request);
    std::optional<TParcel> PopRequest() { return m_requests.pop(); }
    bool PushResponse(const TParcel &response);
    std::optional<TParcel> PopResponse() { return m_responses.pop(); }

    void GetLastError(QString &code, QString &text) { m_fault.take(code, text); }
    QString LastError() { return m_fault.take(); }

protected:
    void close(); // what each destructor begins with: the thread calls virtual functions
    bool fail(const QString &code, const QString &text);
    // Lets the windows live, but takes no keys and clicks.
    static bool waitFor(const std::function<bool()> &condition, std::chrono::milliseconds limit);
    virtual bool openMessages();
    bool openLink(); // one attempt
    bool hasLink() const;
    void endThread();
    virtual void teardown();
    virtual void take(const TParcel &response);
    void takeNodeState(const TParcel &reply);
    void takeRegistration(const TParcel &reply);
    void passMessage(const TParcel &message, const QString &sender = {}); // empty: as the message says
    TParcel messageRequest(int requestId) const;
    virtual void beat(); // in the thread, when nothing has been heard for a while
    void heard();
    std::optional<TParcel> runTask(int id, const QList<TaskGoods> &goods, bool keepsNodeError = true);

private:
    void wake(); // has customEvent() called in this object's thread
    void customEvent(QEvent *) override;
    // Work that waits for the network, while the windows live.
    bool inBackground(const std::function<bool()> &work);
    bool connectFails(const QString &code = {}, const QString &text = {});
    bool isComplete() const;
    bool connectToHost();
    bool findUserNode();
    void startThread(bool withMessages);

    const Build m_build;
    std::optional<TAPIObjects> m_host;
    QString m_macAddress;
    LastFault m_fault;
    ParcelQueue m_requests{ 64 };
    ParcelQueue m_responses{ 512 };
    std::atomic<Deadline> m_lastActive = Deadline();
    bool m_connecting = false;
    std::unique_ptr<ConnectionThread> m_thread;
};
