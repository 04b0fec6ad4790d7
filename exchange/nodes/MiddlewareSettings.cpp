#include "exchange/nodes/MiddlewareSettings.h"

#include "exchange/nodes/TaskCommit.h"
#include "exchange/parcel/Errors.h"
#include "exchange/parcel/HexCipher.h"
#include "exchange/parcel/JSon.h"

#include <QCoreApplication>
#include <QFileInfo>
#include <QTimer>

using namespace Qt::StringLiterals;

static QString fileIn(const QString &folder) { return folder + u"/MEDOVAQ8.sys"_s; }

static QString plain(const QString &secret)
{
    return fromCodePage(Decrypt(secret.toLatin1(), MiddlewareSettings::FileKey));
}

static QString enciphered(const QString &secret)
{
    return QString::fromLatin1(Encrypt(toCodePage(secret), MiddlewareSettings::FileKey));
}

MiddlewareSettings MiddlewareSettings::read(const QString &folder)
{
    const TJSon file = TJSon::fromFile(fileIn(folder), false);
    return { .IsNoConnectRemoteCloud = file.GetInt(u"IsNoConnectRemoteCloud"),
        .TransferKey = plain(file.GetString(u"TransferKey")),
        .RootNodeId = file.GetString(u"RootNodeId"),
        .RootNodeAddress = file.GetString(u"RootNodeAddress"),
        .NodeAddressingPort = file.GetInt(u"NodeAddressingPort"),
        .UserNodeId = file.GetString(u"UserNodeId"),
        .UserNodeAddress = file.GetString(u"UserNodeAddress"),
        .UserNodeMsgPort = file.GetInt(u"UserNodeMsgPort"),
        .UserNodeTaskPort = file.GetInt(u"UserNodeTaskPort"),
        .ModuleConfigFile = file.GetString(u"ModuleConfigFile"),
        .UserNodeDataBaseID = file.GetString(u"UserNodeDataBaseID"),
        .RootNodeDataBaseID = file.GetString(u"RootNodeDataBaseID"),
        .RemotingProxy = file.GetInt(u"RemotingProxy"),
        .UserId = file.OptString(u"UserId"),
        .UserPassword = plain(file.OptString(u"UserPassword")) };
}

bool MiddlewareSettings::write(const QString &folder) const
{
    const TJSon file{ { u"IsNoConnectRemoteCloud"_s, IsNoConnectRemoteCloud },
        { u"TransferKey"_s, enciphered(TransferKey) }, { u"RootNodeId"_s, RootNodeId },
        { u"RootNodeAddress"_s, RootNodeAddress }, { u"NodeAddressingPort"_s, NodeAddressingPort },
        { u"UserNodeId"_s, UserNodeId }, { u"UserNodeAddress"_s, UserNodeAddress },
        { u"UserNodeMsgPort"_s, UserNodeMsgPort }, { u"UserNodeTaskPort"_s, UserNodeTaskPort },
        { u"ModuleConfigFile"_s, ModuleConfigFile }, { u"UserNodeDataBaseID"_s, UserNodeDataBaseID },
        { u"RootNodeDataBaseID"_s, RootNodeDataBaseID }, { u"RemotingProxy"_s, RemotingProxy }, { u"UserId"_s, UserId },
        { u"UserPassword"_s, enciphered(UserPassword) } };
    return file.SaveToFile(fileIn(folder), Indented)
        && QFile::setPermissions(fileIn(folder), QFile::ReadOwner | QFile::WriteOwner);
}

bool MiddlewareSettings::prepare(const QString &folder)
{
    return QFileInfo(fileIn(folder)).size() > 0 || MiddlewareSettings().write(folder);
}

ClientMiddleware::ClientMiddleware()
{
    UserConn.ConnectTimeout = 30;
    Questions.setMaxThreadCount(32); // those that were given up wait on
}

ClientMiddleware::~ClientMiddleware()
{
    Questions.clear(); // nobody needs the answers any more
    stop();
    SPool().FreeAndCloseAll();
    Questions.waitForDone();
}

void ClientMiddleware::start(const MiddlewareSettings &settings)
{
    stop();
    UserNodeDataBaseID.clear();
    RootNodeDataBaseID.clear();
    if (settings.IsNoConnectRemoteCloud != 1)
        return;
    UserConn.TransferKey = settings.TransferKey;
    UserConn.RootNodeId = settings.RootNodeId;
    UserConn.RootNodeAddress = settings.RootNodeAddress;
    UserConn.RootNodeAddressingPort = settings.NodeAddressingPort;
    UserConn.UserNodeId = settings.UserNodeId;
    UserConn.UserNodeAddress = settings.UserNodeAddress;
    UserConn.UserNodeMsgPort = settings.UserNodeMsgPort;
    UserConn.UserNodeTaskPort = settings.UserNodeTaskPort;
    UserConn.UserId = settings.UserId;
    UserConn.UserPassword = settings.UserPassword;
    UserConn.RemotingProxy = settings.RemotingProxy != 0;
    UserNodeDataBaseID = settings.UserNodeDataBaseID;
    RootNodeDataBaseID = settings.RootNodeDataBaseID;
    SPool().Settings.SendBufferSize = SPool().Settings.ReceiveBufferSize = 65536;

    m_hasFailed = m_isRefused = false;
    m_thread.reset(QThread::create([this] { keepConnected(); }));
    UserConn.moveToThread(m_thread.get());
    m_thread->start();
}

void ClientMiddleware::keepConnected()
{
    const auto connect = [this] {
        const bool hasFailed = !UserConn.Connect();
        QString code, text;
        if (hasFailed)
            UserConn.GetLastError(code, text);
        m_isRefused = code == u"01009" && UserConn.IsRefused;
        m_hasFailed = hasFailed;
    };
    QTimer next;
    QObject::connect(&next, &QTimer::timeout, &UserConn, connect);
    connect();
    next.start(Pause);
    QEventLoop().exec();
    UserConn.Disconnect();
    UserConn.moveToThread(QCoreApplication::instance()->thread());
}

void ClientMiddleware::stop()
{
    if (!m_thread)
        return;
    m_thread->requestInterruption();
    m_thread->quit();
    while (!m_thread->wait(10)) {
        QCoreApplication::postEvent(&UserConn, new QEvent(QEvent::User)); // it may be waiting for one
        CloseUserConnSockets(UserConn);
    }
    m_thread.reset();
}
