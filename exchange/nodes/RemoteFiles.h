#pragma once

#include "exchange/nodes/PluginCall.h"

#include <QPointer>

struct TFileAttribute
{
    QString FileVersion;
    qint32 FileAttribute = 0;
    qint64 FileSize = 0;
    QDateTime FileCreateTime;
    QDateTime FileModifyTime;
};

// Tells about the files that a plug-in of a node keeps.
class TRemoteFiles
{
public:
    QPointer<TUserConnection> UserConn;
    LimitedNumber TaskTimeout = taskTimeout();
    Text<sameTrimmedText> DllPassword;
    Text<sameName> TargetNodeId;

    bool GetFileInfo(const QString &fileName, TFileAttribute &attribute);
    QString LastError() const { return m_lastError; }

private:
    QString m_lastError;
};
