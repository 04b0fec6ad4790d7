#pragma once

#include <QJsonDocument>
#include <QJsonObject>
#include <QRegularExpression>
#include <QTcpServer>
#include <QTcpSocket>
#include <QTimer>

// A service at an address of this machine, as windows ask it. It says what the test wants it to: a text is the whole
// answer, an empty one closes the connection, and nothing lets the caller wait.
class WebStandIn : public QTcpServer
{
public:
    WebStandIn();

    QString address() const; // http://...
    std::function<std::optional<QByteArray>(const QString &function, const QJsonObject &question)> answer;
    int delay = 0; // milliseconds
};

inline WebStandIn::WebStandIn()
{
    listen(QHostAddress::LocalHost);
    connect(this, &QTcpServer::newConnection, this, [this] {
        QTcpSocket *const caller = nextPendingConnection();
        connect(caller, &QTcpSocket::disconnected, caller, &QObject::deleteLater);
        connect(caller, &QTcpSocket::readyRead, caller, [this, caller, got = QByteArray()]() mutable {
            got += caller->readAll();
            const qsizetype body = got.indexOf("\r\n\r\n") + 4;
            static const QRegularExpression length(
                QStringLiteral("content-length: (\\d+)"), QRegularExpression::CaseInsensitiveOption);
            if (body < 4 || got.size() - body < length.match(QString::fromLatin1(got)).captured(1).toInt())
                return;
            const QString function = QString::fromLatin1(got.split(' ').value(1)).section(u'/', -1);
            const std::optional<QByteArray> reply
                = answer(function, QJsonDocument::fromJson(got.sliced(body)).object());
            QTimer::singleShot(delay, caller, [caller, reply] {
                if (!reply)
                    return;
                if (!reply->isEmpty())
                    caller->write("HTTP/1.1 200 OK\r\nContent-Length: " + QByteArray::number(reply->size()) + "\r\n\r\n"
                        + *reply);
                caller->disconnectFromHost();
            });
        });
    });
}

inline QString WebStandIn::address() const { return QStringLiteral("http://127.0.0.1:%1").arg(serverPort()); }
