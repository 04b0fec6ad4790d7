#include "exchange/nodes/NodeHost.h"

#include "exchange/nodes/RemoteDb.h"
#include "exchange/parcel/MemoryBlock.h"

#include <memory>

using namespace Qt::StringLiterals;

// A memory block that the node has made and that is ours to free.
using Block = std::unique_ptr<char, void (*)(char *)>;

static Block block(char *memory) { return { memory, FreeMemory }; }

// Addresses in the table have 4 bytes, whatever the width of the process.
static const quint32 *tableAt(quintptr address) { return reinterpret_cast<const quint32 *>(address); }

static quintptr tableOfServer(const ExtensionControlBlock &server)
{
    char name[] = "API_ENTRANCE";
    char value[16] = {};
    quint32 size = sizeof value;
    if (!server.GetServerVariable || !server.GetServerVariable(server.ConnID, name, value, &size))
        return 0;
    return QByteArray(value, qstrnlen(value, sizeof value)).toULongLong();
}

TAPIObjects::TAPIObjects(const TParcel &host)
    : m_table(tableAt(quint32(host.GetNativeIntGoods(u"Callback_Proc_List"))))
{
}

TAPIObjects::TAPIObjects(const ExtensionControlBlock &server)
    : m_table(tableAt(tableOfServer(server)))
{
}

template <class Result, class... Arguments> Result TAPIObjects::call(int entry, Arguments... arguments) const
{
    using Function = Result(NODE_CALL *)(Arguments...);
    const auto function = m_table ? reinterpret_cast<Function>(quintptr(m_table[entry])) : nullptr;
    try {
        return function ? function(arguments...) : Result();
    } catch (...) {
        return {};
    }
}

static bool takeLines(char *memory, QStringList &lines)
{
    const Block answer = block(memory);
    if (!answer)
        return false;
    lines = linesIn(fromCodePage(Mem2Str(answer.get())));
    return true;
}

static bool takeTable(bool answered, char *memory, ParcelTable &table)
{
    const Block answer = block(memory);
    const auto read = answered ? Mem2Cds(answer.get()) : std::nullopt;
    if (read)
        table = *read;
    return read.has_value();
}

bool TAPIObjects::GetUserList(int status, int type, QStringList &users) const
{
    return takeLines(call<char *>(5, status, type), users);
}

bool TAPIObjects::GetNodeList(int status, int type, QStringList &nodes) const
{
    return takeLines(call<char *>(6, status, type), nodes);
}

bool TAPIObjects::GetUserGroupList(QStringList &groups) const { return takeLines(call<char *>(7), groups); }

bool TAPIObjects::GetGroupMemberList(const QString &groupId, QStringList &members) const
{
    return takeLines(call<char *>(8, toCodePage(groupId).constData()), members);
}

bool TAPIObjects::GetJMSysStatus(QString &status) const
{
    const Block answer = block(call<char *>(9));
    if (answer)
        status = fromCodePage(Mem2Str(answer.get()));
    return bool(answer);
}

bool TAPIObjects::IsValidUser(const QString &userId, const QString &password) const
{
    return call<bool>(10, toCodePage(userId).constData(), toCodePage(password).constData());
}

bool TAPIObjects::QueryPluginProcAddr(const QString &pluginId, const QString &procedure, void *&address) const
{
    address = nullptr;
    return call<bool>(46, toCodePage(pluginId).constData(), toCodePage(procedure).constData(), &address);
}

bool TAPIObjects::QueryNodeAddress(
    const QString &nodeId, QString &ip, int &wsPort, int &webPort, int &msgPort, int &taskPort) const
{
    char *memory = nullptr;
    const bool found = call<bool>(47, toCodePage(nodeId).constData(), &memory, &taskPort, &msgPort, &webPort, &wsPort);
    const Block answer = block(memory);
    if (!found || !answer)
        return false;
    ip = fromCodePage(Mem2Str(answer.get()));
    return true;
}

bool TAPIObjects::FetchUserList(ParcelTable &users) const
{
    char *memory = nullptr;
    const bool answered = call<bool>(65, &memory);
    return takeTable(answered, memory, users);
}

bool TAPIObjects::FetchNodeList(bool includeRootNode, ParcelTable &nodes) const
{
    char *memory = nullptr;
    const bool answered = call<bool>(66, includeRootNode, &memory);
    return takeTable(answered, memory, nodes);
}

bool TAPIObjects::QueryNodeStatus(const QString &nodeId, bool &isOnline, bool &isDuplex) const
{
    return call<bool>(114, toCodePage(nodeId).constData(), &isOnline, &isDuplex);
}

bool TAPIObjects::CallServiceTask(const QByteArray &request, int timeout, QByteArray &response) const
{
    const Block sent = block(Str2Mem(request));
    char *memory = nullptr;
    const bool answered = call<bool>(115, sent.get(), timeout, &memory);
    const Block answer = block(memory);
    response = answered ? Mem2Str(answer.get()) : QByteArray();
    return answered;
}
