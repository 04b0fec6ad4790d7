/*
 * Starts ClientMiddleware on settings files in one temporary folder and checks both what it
 * returns and what it tells the user. Every case goes through start(), which gathers the messages
 * of that one attempt in m_shown. The folder is shared by the cases and isn't emptied in between,
 * so staysAloneByDefault() has to stay first: it needs a folder into which no case has written
 * settings yet.
 */
#include "shared/middleware/MiddlewareSettings.h"
#include "shared/parcel/Files.h"
#include "shared/parcel/JSon.h"
#include "tests/shared/middleware/TestNode.h"

#include <QTemporaryDir>
#include <QTest>

using namespace Qt::StringLiterals;

class MiddlewareSettingsTest : public QObject
{
    Q_OBJECT

private slots:
    void staysAloneByDefault();
    void connectsWhenAsked();
    void wantsEveryKey_data();
    void wantsEveryKey();

private:
    bool start(ClientMiddleware &middleware)
    {
        m_shown.clear();
        return middleware.start(
            folder.path(), [this](const QString &text, const QString &caption) { m_shown += caption + u'|' + text; });
    }

    QTemporaryDir folder;
    QString m_shown;
};

void MiddlewareSettingsTest::staysAloneByDefault()
{
    ClientMiddleware middleware;
    QVERIFY(!start(middleware));
    QCOMPARE(m_shown, u"错误提示|对不起,MEDOVAQ8.sys配置文件错误"_s);
    QVERIFY(MiddlewareSettings::prepare(folder.path()));
    QVERIFY(!start(middleware));
    QCOMPARE(m_shown, QString());
    QVERIFY(middleware.UserConn.RootNodeId().isEmpty());
}

void MiddlewareSettingsTest::connectsWhenAsked()
{
    const TestNode node;
    MiddlewareSettings settings;
    settings.IsNoConnectRemoteCloud = 1;
    settings.RootNodeId = settings.UserNodeId = u"Node1"_s;
    settings.RootNodeAddress = u"127.0.0.1"_s;
    settings.UserNodeMsgPort = node.ports.messages;
    settings.UserNodeTaskPort = node.ports.tasks;
    settings.UserNodeDataBaseID = u"shop"_s;
    settings.UserId = u"anna"_s;
    settings.UserPassword = u"secret"_s;
    QVERIFY(settings.write(folder.path()));
    const QByteArray file = readFile(folder.filePath(u"MEDOVAQ8.sys"_s)).value();
    // Searches the raw bytes: neither the node's key nor the password may stand in the file as
    // plain text.
    QVERIFY(!file.contains(TestNode::Key) && !file.contains("secret"));

    // prepare() must leave an existing file alone, for the start below still has to find the
    // database "shop" written above.
    QVERIFY(MiddlewareSettings::prepare(folder.path()));
    ClientMiddleware middleware;
    QVERIFY(start(middleware));
    QCOMPARE(middleware.UserNodeDataBaseID, u"shop"_s);
    QCOMPARE(middleware.UserConn.SDKVersion(), u"5.2.3.8"_s);

    settings.UserPassword = u"wrong"_s;
    QVERIFY(settings.write(folder.path()));
    ClientMiddleware refused;
    QVERIFY(!start(refused));
    QCOMPARE(m_shown, u"aaa|连接中间件失败！"_s);
}

void MiddlewareSettingsTest::wantsEveryKey_data()
{
    QTest::addColumn<QString>("key");
    for (const char *key : { "IsNoConnectRemoteCloud", "TransferKey", "RootNodeId", "RootNodeAddress",
             "NodeAddressingPort", "UserNodeId", "UserNodeAddress", "UserNodeMsgPort", "UserNodeTaskPort",
             "ModuleConfigFile", "UserNodeDataBaseID", "RootNodeDataBaseID", "RemotingProxy" })
        QTest::newRow(key) << QString::fromLatin1(key);
}

void MiddlewareSettingsTest::wantsEveryKey()
{
    QFETCH(QString, key);
    // A new file for each row brings back the key that the row before has removed.
    QVERIFY(MiddlewareSettings().write(folder.path()));
    const QString path = folder.filePath(u"MEDOVAQ8.sys"_s);
    TJSon file = TJSon::fromFile(path);
    QVERIFY(file.Has(key));
    file.Remove(key);
    QVERIFY(file.SaveToFile(path));
    ClientMiddleware middleware;
    QVERIFY(!start(middleware));
    // The false alone would prove little, since start() also returns it, without a message, for a
    // folder that is merely prepared.
    QVERIFY(m_shown.contains(u"MEDOVAQ8.sys"));
}

QTEST_GUILESS_MAIN(MiddlewareSettingsTest)
#include "MiddlewareSettingsTest.moc"
