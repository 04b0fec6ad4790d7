#include "client/shell/ServerWatch.h"

#include <QLocalSocket>
#include <QNetworkProxy>
#include <QTimer>

using namespace Qt::StringLiterals;

ServerWatch::ServerWatch(const Connection &server, QObject *parent, const std::function<void(bool isThere)> &tell)
    : QObject(parent)
    , m_host(server.host)
    , m_port(server.port)
    , m_tell(tell)
{
    m_door.setProxy(QNetworkProxy::NoProxy);
    connect(&m_door, &QTcpSocket::connected, this, [this] {
        m_door.abort();
        answer(true);
    });
    connect(&m_door, &QTcpSocket::errorOccurred, this, [this] { answer(false); });
    auto *const clock = new QTimer(this);
    connect(clock, &QTimer::timeout, this, &ServerWatch::knock);
    clock->start(5000);
    knock();
}

void ServerWatch::knock()
{
    if (m_host.startsWith(u'/')) { // the folder of a local socket, which answers at once
        QLocalSocket door;
        door.connectToServer(u"%1/.s.PGSQL.%2"_s.arg(m_host).arg(m_port));
        answer(door.state() == QLocalSocket::ConnectedState);
        return;
    }
    if (m_door.state() != QAbstractSocket::UnconnectedState) { // nobody has answered since the last time
        m_door.abort();
        answer(false);
    }
    m_door.connectToHost(m_host, quint16(m_port));
}

void ServerWatch::answer(bool isThere)
{
    if (m_isThere != isThere) {
        m_isThere = isThere;
        m_tell(isThere);
    }
}
