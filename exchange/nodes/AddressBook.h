#pragma once

#include <QDateTime>
#include <QList>
#include <functional>
#include <mutex>
#include <optional>

struct TNodeAddressRecord
{
    QString NodeId = {};
    QString NodeName = {};
    int NodeType = 0;
    QString NodeAddress = {}; // the one to use
    int MsgPort = 0;
    int TaskPort = 0;
    int WebPort = 0;
    int WsPort = 0;
    QString IpAddress = {}; // as the node reported it
    bool IsDuplex = false;
    bool IsOnline = false;
    QDateTime LastActiveDateTime = {};
};

// The nodes that a connection knows. Any thread may ask.
class AddressBook
{
public:
    // Takes over what a node tells about others: lists of lines that end with CR, their fields parted by tabs, the same
    // line of each for the same node. Returns what is wrong with them.
    QString merge(const QByteArray &nodes, const QByteArray &ports, const QByteArray &states);

    std::optional<TNodeAddressRecord> find(const QString &nodeId) const;
    // Appends the node if it is new.
    void change(const QString &nodeId, const std::function<void(TNodeAddressRecord &)> &change);
    void remove(const std::function<bool(const TNodeAddressRecord &)> &chosen);
    QList<TNodeAddressRecord> all() const;
    void clear();

private:
    TNodeAddressRecord &entry(const QString &nodeId);

    mutable std::mutex m_lock;
    QList<TNodeAddressRecord> m_nodes;
};

// Neither empty nor 0.0.0.0.
bool isAddress(const QString &address);
// The address itself, or that of the host with this name; empty when there is none.
QString resolved(const QString &address);
