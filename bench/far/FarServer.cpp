// The way to a server that is far away. Clients connect to localhost:PORT; every answer comes 40 ms later than it
// would.
//   FarServer SERVER PORT [MILLISECONDS]    SERVER: the folder of its socket, or host:port

#include <QCoreApplication>
#include <QLocalSocket>
#include <QTcpServer>
#include <QTcpSocket>
#include <QTimer>

using namespace Qt::StringLiterals;

namespace {

// Half of the delay on each way.
void carry(QIODevice *from, QIODevice *to, int milliseconds)
{
    const auto pass = [=] {
        if (const QByteArray sent = from->readAll(); !sent.isEmpty())
            QTimer::singleShot(milliseconds / 2, Qt::PreciseTimer, to, [=] { to->write(sent); });
    };
    QObject::connect(from, &QIODevice::readyRead, to, pass);
    pass(); // what came before the other end was there
}

template <class Server> void join(QTcpSocket *client, Server *server, int milliseconds)
{
    QObject::connect(server, &Server::connected, client, [=] {
        carry(client, server, milliseconds);
        carry(server, client, milliseconds);
    });
    QObject::connect(client, &QTcpSocket::disconnected, server, &QObject::deleteLater);
    QObject::connect(server, &Server::disconnected, client, &QObject::deleteLater);
    QObject::connect(server, &Server::errorOccurred, client, &QObject::deleteLater);
    QObject::connect(client, &QTcpSocket::disconnected, client, &QObject::deleteLater);
}

} // namespace

int main(int argc, char **argv)
{
    const QCoreApplication application(argc, argv);
    const QStringList arguments = application.arguments();
    if (arguments.size() < 3)
        qFatal("FarServer SERVER PORT [MILLISECONDS]");
    const QString address = arguments.at(1);
    const int milliseconds = arguments.value(3, u"40"_s).toInt();
    QTcpServer till;
    QObject::connect(&till, &QTcpServer::newConnection, &till, [&] {
        QTcpSocket *const client = till.nextPendingConnection();
        client->setSocketOption(QAbstractSocket::LowDelayOption, 1);
        if (address.startsWith(u'/')) {
            auto *const server = new QLocalSocket(&till);
            join(client, server, milliseconds);
            server->connectToServer(address + u"/.s.PGSQL.5432"_s);
        } else {
            auto *const server = new QTcpSocket(&till);
            join(client, server, milliseconds);
            server->connectToHost(address.section(u':', 0, 0), quint16(address.section(u':', 1, 1).toInt()));
            server->setSocketOption(QAbstractSocket::LowDelayOption, 1);
        }
    });
    if (!till.listen(QHostAddress::LocalHost, quint16(arguments.at(2).toInt())))
        qFatal("port %s: %s", qPrintable(arguments.at(2)), qPrintable(till.errorString()));
    return QCoreApplication::exec();
}
