#pragma once

#include "exchange/parcel/Parcel.h"

#ifdef Q_OS_WIN
#define NODE_CALL __stdcall
#else
#define NODE_CALL
#endif

// What a web server hands to its extensions, as its makers laid it out.
struct ExtensionControlBlock
{
    quint32 cbSize;
    quint32 dwVersion;
    void *ConnID;
    quint32 dwHttpStatusCode;
    char lpszLogData[80];
    char *lpszMethod;
    char *lpszQueryString;
    char *lpszPathInfo;
    char *lpszPathTranslated;
    quint32 cbTotalBytes;
    quint32 cbAvailable;
    quint8 *lpbData;
    char *lpszContentType;
    qint32(NODE_CALL *GetServerVariable)(void *connection, char *name, void *buffer, quint32 *size);
    qint32(NODE_CALL *WriteClient)(void *connection, void *buffer, quint32 *size, quint32 reserved);
    qint32(NODE_CALL *ReadClient)(void *connection, void *buffer, quint32 *size);
    qint32(NODE_CALL *ServerSupportFunction)(void *connection, quint32 request, void *buffer, quint32 *, quint32 *);
};

// The functions that a node hands to its plug-ins, in a table of addresses. Each call is false when the node says so or
// has no such function; what it should fill then stays as it was.
class TAPIObjects
{
public:
    explicit TAPIObjects(const TParcel &host);
    explicit TAPIObjects(const ExtensionControlBlock &server);

    bool GetUserList(int status, int type, QStringList &users) const;
    bool GetNodeList(int status, int type, QStringList &nodes) const;
    bool GetUserGroupList(QStringList &groups) const;
    bool GetGroupMemberList(const QString &groupId, QStringList &members) const;
    bool GetJMSysStatus(QString &status) const;
    bool IsValidUser(const QString &userId, const QString &password) const;
    bool QueryPluginProcAddr(const QString &pluginId, const QString &procedure, void *&address) const;
    bool QueryNodeAddress(
        const QString &nodeId, QString &ip, int &wsPort, int &webPort, int &msgPort, int &taskPort) const;
    bool FetchUserList(ParcelTable &users) const;
    bool FetchNodeList(bool includeRootNode, ParcelTable &nodes) const;
    bool QueryNodeStatus(const QString &nodeId, bool &isOnline, bool &isDuplex) const;
    // The request is the form of a task parcel, and so is the answer.
    bool CallServiceTask(const QByteArray &request, int timeout, QByteArray &response) const;

private:
    template <class Result, class... Arguments> Result call(int entry, Arguments... arguments) const;

    const quint32 *m_table;
};
