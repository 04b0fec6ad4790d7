/*
 * Checks how MiddlewareSettings are stored in a folder and how ClientMiddleware acts on them
 * against a TestNode. start does not wait for the connection, which is made and kept up behind it,
 * so the tests poll with the QTRY macros. The temporary folder is shared by the whole class;
 * staysAloneByDefault has to run first, because it expects read to throw in a folder without
 * settings.
 */
#include "exchange/nodes/MiddlewareSettings.h"
#include "exchange/parcel/Errors.h"
#include "exchange/parcel/JSon.h"
#include "platform/data/Files.h"
#include "tests/exchange/nodes/TestNode.h"

#include <QElapsedTimer>
#include <QTemporaryDir>
#include <QTest>

using namespace Qt::StringLiterals;

class MiddlewareSettingsTest : public QObject
{
    Q_OBJECT

private slots:
    void staysAloneByDefault();
    void connectsBehindTheWindows();
    void saysWhyNot();
    void endsWhileNobodyAnswers();
    void wantsEveryKey_data();
    void wantsEveryKey();

private:
    QTemporaryDir folder;
};

static MiddlewareSettings settingsFor(const TestNode &node)
{
    MiddlewareSettings settings;
    settings.IsNoConnectRemoteCloud = 1;
    settings.RootNodeId = settings.UserNodeId = u"Node1"_s;
    settings.RootNodeAddress = u"127.0.0.1"_s;
    settings.UserNodeMsgPort = node.ports.messages;
    settings.UserNodeTaskPort = node.ports.tasks;
    settings.UserNodeDataBaseID = u"shop"_s;
    settings.UserId = u"anna"_s;
    settings.UserPassword = u"secret"_s;
    return settings;
}

void MiddlewareSettingsTest::staysAloneByDefault()
{
    QVERIFY_THROWS_EXCEPTION(ParcelError, MiddlewareSettings::read(folder.path()));
    QVERIFY(MiddlewareSettings::prepare(folder.path()));
    ClientMiddleware middleware;
    middleware.start(MiddlewareSettings::read(folder.path()));
    QVERIFY(!middleware.isRunning());
}

void MiddlewareSettingsTest::connectsBehindTheWindows()
{
    TestNode node;
    MiddlewareSettings settings = settingsFor(node);
    QVERIFY(settings.write(folder.path()));
    const QByteArray file = readFile(folder.filePath(u"MEDOVAQ8.sys"_s)).value();
    QVERIFY(!file.contains(TestNode::Key) && !file.contains("secret"));

    // A static, so the short pause also holds for the tests after this one.
    ClientMiddleware::Pause = std::chrono::milliseconds(100);
    ClientMiddleware middleware;
    middleware.start(MiddlewareSettings::read(folder.path()));
    QTRY_VERIFY(middleware.UserConn.Connected);
    QCOMPARE(middleware.UserNodeDataBaseID, u"shop"_s);
    QCOMPARE(middleware.UserConn.SDKVersion(), u"5.2.3.8"_s);
    QTRY_COMPARE(node.tasks().size(), 1); // the login comes behind the connection
    node.cut();
    // Connected may still be true from before the cut, so a further request at the node is needed
    // to prove a new login.
    QTRY_VERIFY(node.tasks().size() > 1 && middleware.UserConn.Connected);
    QVERIFY(middleware.UserConn.BindIntProp(1)); // from this thread
}

// A node that says no is told apart from one that is off.
void MiddlewareSettingsTest::saysWhyNot()
{
    TestNode node;
    // A greeting that differs from the right one in its key. The node keeps it for later rounds,
    // so the key round comes after those that need the right greeting; the last round, address,
    // goes to port 1 and does not reach the node.
    TParcel greeting = TestNode::registration();
    greeting.set(u"ConnectionVerifyId"_s, u"another key"_s);
    const MiddlewareSettings right = settingsFor(node);
    for (const QString &wrong : { u"password"_s, u"task port"_s, u"key"_s, u"address"_s }) {
        MiddlewareSettings settings = right;
        if (wrong == u"password")
            settings.UserPassword = u"wrong"_s;
        else if (wrong == u"task port")
            settings.UserNodeTaskPort = 1;
        else if (wrong == u"key")
            node.setRegistration(greeting);
        else
            settings.UserNodeMsgPort = 1;
        ClientMiddleware middleware;
        middleware.start(settings);
        QTRY_VERIFY(middleware.hasFailed());
        QVERIFY(!middleware.UserConn.Connected);
        // All four rounds fail, but only the two in which the node itself said no count as
        // refused; a wrong port is not a refusal.
        QVERIFY2(middleware.isRefused() == (wrong == u"password" || wrong == u"key"), qPrintable(wrong));
    }
}

void MiddlewareSettingsTest::endsWhileNobodyAnswers()
{
    TestNode node;
    node.setRegistration({});
    ClientMiddleware middleware;
    QElapsedTimer timer;
    timer.start();
    middleware.start(settingsFor(node));
    QTest::qWait(100);
    // Has to break off the wait for the node instead of sitting it out.
    middleware.stop();
    QVERIFY(timer.elapsed() < 20'000); // not the 30 seconds that a node has for its answer
}

void MiddlewareSettingsTest::wantsEveryKey_data()
{
    QTest::addColumn<QString>("key");
    for (const char *key : { "IsNoConnectRemoteCloud", "TransferKey", "RootNodeId", "RootNodeAddress",
             "NodeAddressingPort", "UserNodeId", "UserNodeAddress", "UserNodeMsgPort", "UserNodeTaskPort",
             "ModuleConfigFile", "UserNodeDataBaseID", "RootNodeDataBaseID", "RemotingProxy" })
        QTest::newRow(key) << QString::fromLatin1(key);
}

// Writes default settings, takes one key out of the file and expects read to refuse the rest. The
// check with Has makes sure that the key was there, so that the exception comes from its removal.
void MiddlewareSettingsTest::wantsEveryKey()
{
    QFETCH(QString, key);
    QVERIFY(MiddlewareSettings().write(folder.path()));
    const QString path = folder.filePath(u"MEDOVAQ8.sys"_s);
    TJSon file = TJSon::fromFile(path);
    QVERIFY(file.Has(key));
    file.Remove(key);
    QVERIFY(file.SaveToFile(path));
    QVERIFY_THROWS_EXCEPTION(ParcelError, MiddlewareSettings::read(folder.path()));
}

QTEST_GUILESS_MAIN(MiddlewareSettingsTest)
#include "MiddlewareSettingsTest.moc"
