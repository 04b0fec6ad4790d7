#pragma once

#include "platform/data/Database.h"

#include <QTcpSocket>

// Tells whether the server of the database can be reached, at once and whenever that changes. It knocks by itself: the
// connection of this run may be at work, and learns of a cut only when it is used.
class ServerWatch : public QObject
{
public:
    ServerWatch(const Connection &server, QObject *parent, const std::function<void(bool isThere)> &tell);

    void knock();

private:
    void answer(bool isThere);

    QString m_host;
    int m_port;
    std::function<void(bool)> m_tell;
    QTcpSocket m_door;
    std::optional<bool> m_isThere;
};
