#include "platform/data/PrivateServer.h"

#include <QProcess>
#include <QTemporaryDir>
#include <QtTest>
#include <cstdio>
#include <signal.h>

using namespace Qt::StringLiterals;

namespace {

// This program again, as a client that is saving something: it says "here", and has done when its input ends.
int visit(const QString &folder)
{
    PrivateServer server(folder);
    Database database(server.connection());
    database.transaction([&] {
        database.run(u"select pg_advisory_xact_lock(1)"_s);
        database.run(u"create table if not exists visits ()"_s);
    });
    database.transaction([&] {
        database.run(u"insert into visits default values"_s);
        std::puts("here");
        std::fflush(stdout);
        std::getchar();
    });
    return 0;
}

class Client
{
public:
    explicit Client(const QString &folder)
    {
        m_process.setProcessChannelMode(QProcess::ForwardedErrorChannel);
        m_process.start(QCoreApplication::applicationFilePath(), { u"visit"_s, folder });
    }
    bool isHere() { return m_process.waitForReadyRead(60000) && m_process.readAll() == "here\n"; }
    void kill() { m_process.kill(), m_process.waitForFinished(); }
    bool leave()
    {
        m_process.closeWriteChannel();
        return m_process.waitForFinished() && m_process.exitCode() == 0;
    }

private:
    QProcess m_process;
};

} // namespace

class PrivateServerTest : public QObject
{
    Q_OBJECT

private slots:
    void initTestCase();
    void init();
    void cleanup();
    void clientsShareItAndTheLastOneStopsIt();
    void clientKilledWhileMakingTheData();
    void serverKilledAndItsNumberTaken();
    void clientOutlivesTheServer();
    void socketGone();
    void deepFolder();
    void saysWhyItCannotStart_data();
    void saysWhyItCannotStart();

private:
    QString pidFile() const { return m_folder->filePath(u"data/postmaster.pid"_s); }
    // Returns what is left in the server's file behind its process number.
    QByteArray killServer(int signal) const
    {
        QFile file(pidFile());
        if (!file.open(QIODevice::ReadOnly))
            return {};
        ::kill(file.readLine().trimmed().toInt(), signal);
        return file.readAll();
    }
    int visits() const
    {
        PrivateServer server(m_folder->path());
        return Database(server.connection()).run(u"select from visits"_s).count();
    }

    std::unique_ptr<QTemporaryDir> m_made, m_folder;
};

static QString temporaryPath()
{
    const QString memory = u"/dev/shm"_s; // where nothing waits for a disk
    return (QFile::exists(memory) ? memory : QDir::tempPath()) + u"/server-XXXXXX"_s;
}

// Making the data takes a second, a copy doesn't.
void PrivateServerTest::initTestCase()
{
    m_made = std::make_unique<QTemporaryDir>(temporaryPath());
    PrivateServer server(m_made->path());
}

void PrivateServerTest::init()
{
    m_folder = std::make_unique<QTemporaryDir>(temporaryPath());
    if (QTest::currentTestFunction() != "clientKilledWhileMakingTheData"_ba)
        QCOMPARE(QProcess::execute(u"cp"_s, { u"-a"_s, m_made->filePath(u"data"_s), m_folder->path() }), 0);
}

void PrivateServerTest::cleanup() { QVERIFY(!QFile::exists(pidFile())); }

void PrivateServerTest::clientsShareItAndTheLastOneStopsIt()
{
    std::vector<std::unique_ptr<Client>> clients;
    for (int i = 0; i < 6; ++i)
        clients.push_back(std::make_unique<Client>(m_folder->path()));
    for (const auto &client : clients)
        QVERIFY(client->isHere());
    clients[0]->kill();
    for (int i = 1; i < 5; ++i)
        QVERIFY(clients[i]->leave());
    QVERIFY(QFile::exists(pidFile()));
    QVERIFY(clients[5]->leave());
    QVERIFY(!QFile::exists(pidFile()));

    Client last(m_folder->path());
    QVERIFY(last.isHere());
    last.kill();
    QVERIFY(QFile::exists(pidFile()));
    QCOMPARE(visits(), 5); // what the killed ones were saving is gone
}

void PrivateServerTest::clientKilledWhileMakingTheData()
{
    Client client(m_folder->path());
    QTRY_VERIFY(!QDir(m_folder->path()).entryList({ u"new-*"_s }, QDir::Dirs).isEmpty());
    client.kill();
    Client second(m_folder->path());
    QVERIFY(second.isHere());
    QVERIFY(second.leave());
    QCOMPARE(visits(), 1);
}

void PrivateServerTest::serverKilledAndItsNumberTaken()
{
    Client first(m_folder->path()), client(m_folder->path());
    QVERIFY(first.isHere() && client.isHere());
    QVERIFY(first.leave());
    const QByteArray rest = killServer(SIGKILL);
    client.kill();
    QFile file(pidFile());
    QVERIFY(file.open(QIODevice::WriteOnly));
    file.write(QByteArray::number(QCoreApplication::applicationPid()) + '\n' + rest);
    file.close();
    QCOMPARE(visits(), 1);
}

void PrivateServerTest::clientOutlivesTheServer()
{
    PrivateServer server(m_folder->path());
    Database database(server.connection());
    database.run(u"create table notes as select 1"_s);
    killServer(SIGQUIT);
    QTRY_VERIFY(!QFile::exists(pidFile()));
    QCOMPARE(database.run(u"select from notes"_s).count(), 1);
}

// As after somebody has tidied up temporary files.
void PrivateServerTest::socketGone()
{
    Client first(m_folder->path());
    QVERIFY(first.isHere());
    QVERIFY(QFile::remove(m_folder->filePath(u".s.PGSQL.5432"_s)));
    Client second(m_folder->path());
    QVERIFY(second.isHere());
    first.kill();
    QVERIFY(second.leave());
}

// A socket's path has a limit that a folder's hasn't.
void PrivateServerTest::deepFolder()
{
    const QString deep = m_folder->filePath(u"数据"_s.repeated(20));
    QFile::setPermissions(m_folder->path(), QFile::Permissions(0x7755));
    QVERIFY(QDir().mkpath(deep) && QDir().rename(m_folder->filePath(u"data"_s), deep + u"/data"_s));
    Client client(deep);
    QVERIFY(client.isHere());
    QVERIFY(client.leave());
}

void PrivateServerTest::saysWhyItCannotStart_data()
{
    QTest::addColumn<QString>("harm"); // done in the folder of the data
    QTest::addColumn<QString>("reason");
    QTest::newRow("of somebody else") << u"chmod 755 ."_s << u"权限"_s;
    QTest::newRow("no control file") << u"rm global/pg_control"_s << u"已损坏或缺失"_s;
    QTest::newRow("no log of changes") << u"rm pg_wal/0*"_s << u"已损坏或缺失"_s;
    QTest::newRow("no settings") << u"rm postgresql.conf"_s << u"已损坏或缺失"_s;
    QTest::newRow("anything else") << u"echo nonsense=1 >>postgresql.conf"_s << u"请重新启动电脑"_s;
}
void PrivateServerTest::saysWhyItCannotStart()
{
    QFETCH(QString, harm);
    QFETCH(QString, reason);
    QProcess shell;
    shell.setWorkingDirectory(m_folder->filePath(u"data"_s));
    shell.start(u"sh"_s, { u"-c"_s, harm });
    QVERIFY(shell.waitForFinished());
    try {
        PrivateServer server(m_folder->path());
        QFAIL("it has started");
    } catch (const DatabaseFault &fault) {
        QVERIFY2(fault.text.contains(reason), qPrintable(fault.text + u'\n' + fault.details));
    }
}

int main(int argc, char **argv)
{
    QCoreApplication application(argc, argv);
    if (application.arguments().value(1) == u"visit")
        return visit(application.arguments().value(2));
    PrivateServerTest test;
    return QTest::qExec(&test, argc, argv);
}

#include "PrivateServerTest.moc"
