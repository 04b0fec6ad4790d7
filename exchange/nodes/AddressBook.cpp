#include "exchange/nodes/AddressBook.h"

#include "exchange/nodes/Property.h"
#include "exchange/parcel/Utilities.h"
#include "platform/data/CodePage.h"

using namespace Qt::StringLiterals;

constexpr int DefaultWebPort = 1880;
constexpr int DefaultWsPort = 1881;

bool isAddress(const QString &address) { return !address.isEmpty() && address != u"0.0.0.0"; }

QString resolved(const QString &address)
{
    if (IsValidIP(address))
        return address;
    return isAddress(address) ? GetIPFromName(address) : QString();
}

static QStringList linesOf(const QByteArray &list) { return fromCodePage(list).split(u'\r'); }

static std::optional<bool> flagIn(const QString &field)
{
    bool ok = false;
    const int number = field.toInt(&ok);
    return ok ? std::optional(number == 1) : std::nullopt;
}

static int numberIn(const QString &field, bool &sound)
{
    bool ok = false;
    const int number = field.toInt(&ok);
    sound = sound && ok;
    return number;
}

QString AddressBook::merge(const QByteArray &nodes, const QByteArray &ports, const QByteArray &states)
{
    if (!nodes.contains('\r'))
        return u"Invalid NAB data."_s;
    const QStringList nodeLines = linesOf(nodes);
    const QStringList portLines = linesOf(ports);
    const QStringList stateLines = linesOf(states);

    const std::lock_guard lock(m_lock);
    for (qsizetype i = 0; i + 1 < nodeLines.size(); ++i) {
        const QStringList node = nodeLines[i].split(u'\t');
        const QStringList port = portLines.value(i).split(u'\t');
        const QStringList state = stateLines.value(i).split(u'\t');
        bool sound = node.size() >= 6;
        TNodeAddressRecord read{ .NodeId = node[0],
            .NodeName = node.value(1),
            .NodeType = numberIn(node.value(2), sound),
            .MsgPort = numberIn(node.value(4), sound),
            .TaskPort = numberIn(node.value(5), sound),
            .WebPort = ports.isEmpty() ? DefaultWebPort : numberIn(port[0], sound),
            .WsPort = ports.isEmpty() ? DefaultWsPort : numberIn(port.value(1), sound),
            .IpAddress = node.value(3),
            .LastActiveDateTime = QDateTime::currentDateTime().addDays(-1) };
        if (!sound)
            return u"Invalid NAB data: "_s + nodeLines[i];

        if (states.isEmpty()) {
            read.IsOnline = isAddress(read.IpAddress);
        } else {
            read.IsOnline = flagIn(state.value(1)).value_or(IsValidIP(read.IpAddress));
            read.IsDuplex = flagIn(state.value(2)).value_or(false);
        }
        read.NodeAddress = states.isEmpty() || read.IsOnline ? read.IpAddress : state[0];
        entry(read.NodeId) = read;
    }
    return {};
}

TNodeAddressRecord &AddressBook::entry(const QString &nodeId)
{
    for (TNodeAddressRecord &node : m_nodes)
        if (sameName(node.NodeId, nodeId))
            return node;
    return m_nodes.emplaceBack(TNodeAddressRecord{ .NodeId = nodeId });
}

std::optional<TNodeAddressRecord> AddressBook::find(const QString &nodeId) const
{
    const std::lock_guard lock(m_lock);
    for (const TNodeAddressRecord &node : m_nodes)
        if (sameName(node.NodeId, nodeId))
            return node;
    return {};
}

void AddressBook::change(const QString &nodeId, const std::function<void(TNodeAddressRecord &)> &change)
{
    const std::lock_guard lock(m_lock);
    change(entry(nodeId));
}

void AddressBook::remove(const std::function<bool(const TNodeAddressRecord &)> &chosen)
{
    const std::lock_guard lock(m_lock);
    m_nodes.removeIf(chosen);
}

QList<TNodeAddressRecord> AddressBook::all() const
{
    const std::lock_guard lock(m_lock);
    return m_nodes;
}

void AddressBook::clear()
{
    const std::lock_guard lock(m_lock);
    m_nodes.clear();
}
