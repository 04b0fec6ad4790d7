#include "platform/data/PrivateServer.h"

#include <QCryptographicHash>
#include <QDir>
#include <QElapsedTimer>
#include <QProcess>
#include <QRegularExpression>
#include <QStandardPaths>
#include <QStorageInfo>
#include <QThread>

#include <fcntl.h>
#include <libpq-fe.h>
#include <pwd.h>
#include <signal.h>
#include <sys/file.h>
#include <unistd.h>

using namespace Qt::StringLiterals;

namespace {

// PostgreSQL refuses to run as root; there its own account has to do it.
constexpr auto serverAccount = "postgres";

constexpr int longestSilence = 20000; // milliseconds, of one that lives

bool isRoot() { return geteuid() == 0; }

QByteArray content(const QString &path)
{
    QFile file(path);
    return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
}

// Where the programs of this major version are, or of the newest one when there is no data yet.
QString programFolder(const QString &version)
{
    const QDir all(u"/usr/lib/postgresql"_s);
    QStringList versions = all.entryList(QDir::Dirs | QDir::NoDotAndDotDot);
    std::sort(versions.begin(), versions.end(),
        [](const QString &a, const QString &b) { return a.toDouble() > b.toDouble(); });
    for (const QString &each : std::as_const(versions))
        if ((version.isEmpty() || each == version) && QFile::exists(all.filePath(each + u"/bin/postgres"_s)))
            return all.filePath(each + u"/bin"_s);
    const QString elsewhere = QStandardPaths::findExecutable(u"postgres"_s);
    if (!elsewhere.isEmpty())
        return QFileInfo(elsewhere).canonicalPath();
    throw DatabaseFault(
        u"本机没有安装数据库程序 PostgreSQL %1，请先安装。"_s.arg(version), u"no PostgreSQL "_s + version);
}

// Empty when there is no such process, or only what is left of it.
QString workingFolder(qint64 process)
{
    return process > 0 ? QFile::symLinkTarget(u"/proc/%1/cwd"_s.arg(process)) : QString();
}

DatabaseFault cannotStart(const QString &folder, const QString &said)
{
    const auto says
        = [&said](const char *words) { return said.contains(QRegularExpression(QLatin1StringView(words))); };
    const QString failure = u"本机的数据库不能启动"_s;
    const bool isFull = QStorageInfo(folder).bytesAvailable() < 256 * 1024; // it can't even write why it ends
    if (isFull || says("No space left"))
        return DatabaseFault(u"磁盘已满，%1。请清理磁盘后再试。"_s.arg(failure), said);
    if (says("[Pp]ermission denied|wrong ownership|invalid permissions|Read-only file system"))
        return DatabaseFault(
            u"%1：当前的系统用户不能读写 %2。请改正这个文件夹的所有者和权限后再试。"_s.arg(failure, folder), said);
    if (says("annot allocate memory|shared memory"))
        return DatabaseFault(u"内存不足，%1。请关闭其他程序后再试。"_s.arg(failure), said);
    if (says("(PANIC|FATAL|postgres): .*(corrupt|invalid|incorrect|could not (open|read|find|locate|access))"))
        return DatabaseFault(
            u"%1：%2 里的文件已损坏或缺失。请先把这个文件夹复制保存，再请维护人员恢复最近的数据备份。"_s.arg(
                failure, folder),
            said);
    return DatabaseFault(
        u"%1。请重新启动电脑后再试；仍然不能启动时，请把 %2/log 交给维护人员。"_s.arg(failure, folder), said);
}

void makeFolder(const QString &path)
{
    QDir().mkpath(path);
    QFile::setPermissions(path, QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner);
    if (!isRoot())
        return;
    const passwd *account = getpwnam(serverAccount);
    if (!account || chown(QFile::encodeName(path).constData(), account->pw_uid, account->pw_gid) != 0)
        throw cannotStart(path, u"no account "_s + QString::fromLatin1(serverAccount));
}

} // namespace

// A program that we start must not keep the lock, hence O_CLOEXEC.
PrivateServer::Lock::Lock(const QString &path)
    : m_file(open(QFile::encodeName(path).constData(), O_RDWR | O_CREAT | O_CLOEXEC, 0600))
{
    if (m_file < 0)
        throw cannotStart(QFileInfo(path).path(), path + u": "_s + qt_error_string());
}

PrivateServer::Lock::~Lock() { close(m_file); }

void PrivateServer::Lock::wait(int operation)
{
    while (flock(m_file, operation) != 0 && errno == EINTR) { }
}

bool PrivateServer::Lock::tryExclusive() { return flock(m_file, LOCK_EX | LOCK_NB) == 0; }

QString PrivateServer::usualFolder()
{
    // The server's account can't pass through root's home.
    return isRoot() ? u"/var/lib/pharmacy"_s
                    : QStandardPaths::writableLocation(QStandardPaths::GenericDataLocation) + u"/pharmacy/server"_s;
}

PrivateServer::PrivateServer(const QString &folder, const std::function<void()> &whileWaiting)
    : m_folder(folder)
    , m_data(folder + u"/data"_s)
    , m_socketFolder(folder)
    , m_whileWaiting(whileWaiting)
{
    makeFolder(m_folder);
    constexpr int longestSocketPath = 107;
    if (QFile::encodeName(m_folder + u"/.s.PGSQL.5432"_s).size() > longestSocketPath) {
        const QByteArray name = QCryptographicHash::hash(m_folder.toUtf8(), QCryptographicHash::Md5).toHex().first(8);
        const QString runtime
            = isRoot() ? u"/run"_s : QStandardPaths::writableLocation(QStandardPaths::RuntimeLocation);
        m_socketFolder = runtime + u"/pharmacy-"_s + QString::fromLatin1(name);
    }

    m_clients = std::make_unique<Lock>(m_folder + u"/clients"_s);
    m_clients->wait(LOCK_SH);
    start();
    m_whileWaiting = {};
}

PrivateServer::~PrivateServer()
{
    // Whoever comes meanwhile waits for its lock until the server has stopped.
    if (!m_clients->tryExclusive())
        return;
    if (isServerAlive() && kill(serverProcess(), SIGINT) == 0)
        for (int i = 0; i < 6000 && isServerAlive(); ++i)
            QThread::msleep(10);
    if (m_socketFolder != m_folder)
        QDir().rmdir(m_socketFolder);
}

Connection PrivateServer::connectionTo(const QString &database) const
{
    return { .host = m_socketFolder, .database = database, .user = u"shop"_s, .password = {} };
}

Connection PrivateServer::connection()
{
    Connection connection = connectionTo(u"shop"_s);
    connection.wake = [this] { start(); };
    return connection;
}

void PrivateServer::start()
{
    Lock starting(m_folder + u"/start"_s);
    starting.wait(LOCK_EX);
    makeFolder(m_socketFolder);
    waitForServer();
    Database database(connectionTo(u"postgres"_s));
    if (database.run(u"select from pg_database where datname = 'shop'"_s).isEmpty())
        database.run(u"create database shop template template0"_s);
}

void PrivateServer::waitForServer()
{
    const QByteArray host = QFile::encodeName(m_socketFolder);
    const char *keys[] = { "host", "connect_timeout", nullptr }, *values[] = { host, "2", nullptr };
    const auto ping = [&] { return PQpingParams(keys, values, 0); };
    qint64 started = 0;
    QElapsedTimer time, silence;
    time.start();
    silence.start();
    for (PGPing answer = ping(); answer != PQPING_OK; answer = ping()) {
        if (answer != PQPING_NO_RESPONSE)
            silence.restart();
        if (silence.elapsed() > longestSilence)
            throw DatabaseFault(u"本机的数据库没有响应，请稍候再试。一直这样时，请重新启动电脑。"_s, u"no answer"_s);
        if (!isServerAlive() && workingFolder(started).isEmpty()) {
            // The processes of a killed server take a moment to end, and hold its memory until then.
            const QString said = QString::fromUtf8(content(m_folder + u"/log"_s));
            if (started > 0 && (time.elapsed() > 10000 || !said.contains(u"shared memory block"_s)))
                throw cannotStart(m_folder, said);
            started = startServer();
            silence.restart();
        } else if (hasLostItsSocket()) { // somebody has tidied up, and nobody can reach it any more
            kill(serverProcess(), SIGINT);
        }
        QThread::msleep(10);
        if (m_whileWaiting)
            m_whileWaiting(); // after a power cut there may be much to repair
    }
}

qint64 PrivateServer::startServer()
{
    if (!QFile::exists(m_data))
        makeData();
    forgetDeadServer();
    QStringList arguments{ u"-D"_s, m_data, u"-k"_s, m_socketFolder };
    for (const auto *setting :
        { "listen_addresses=", "shared_buffers=64MB", "max_connections=60", "max_parallel_workers_per_gather=0",
            "max_locks_per_transaction=256", "wal_level=minimal", "max_wal_senders=0", "max_parallel_workers=0",
            "wal_compression=on", "checkpoint_timeout=15min", "dynamic_shared_memory_type=mmap" })
        arguments += { u"-c"_s, QString::fromLatin1(setting) };
    QProcess server;
    prepare(server, u"postgres"_s, arguments);
    server.setStandardInputFile(QProcess::nullDevice());
    server.setStandardOutputFile(m_folder + u"/log"_s);
    qint64 process = 0;
    if (!server.startDetached(&process))
        throw cannotStart(m_folder, server.errorString());
    return process;
}

// In a folder of another name until it is complete, so that a half-made one is never used. Each try has its own: the
// programs of one that was killed may still be writing.
void PrivateServer::makeData()
{
    const QDir folder(m_folder);
    for (const QString &unfinished : folder.entryList({ u"new-*"_s }, QDir::Dirs))
        QDir(folder.filePath(unfinished)).removeRecursively();
    const QString made = folder.filePath(u"new-%1"_s.arg(QDateTime::currentMSecsSinceEpoch()));
    // Sorted by bytes, so that an index finds codes that begin alike; with all characters, so that it finds Chinese.
    QProcess initdb;
    prepare(initdb, u"initdb"_s,
        { u"-D"_s, made, u"-U"_s, u"shop"_s, u"-A"_s, u"trust"_s, u"-E"_s, u"UTF8"_s, u"--locale=C.UTF-8"_s,
            u"--lc-collate=C"_s });
    initdb.start();
    while (!initdb.waitForFinished(100) && initdb.state() != QProcess::NotRunning)
        if (m_whileWaiting)
            m_whileWaiting();
    if (initdb.exitStatus() != QProcess::NormalExit || initdb.exitCode() != 0)
        throw cannotStart(m_folder, initdb.errorString() + u'\n' + QString::fromUtf8(initdb.readAll()));
    if (!QDir().rename(made, m_data))
        throw cannotStart(m_folder, u"can't rename "_s + made);
}

int PrivateServer::serverProcess() const { return content(m_data + u"/postmaster.pid"_s).split('\n').first().toInt(); }

// A server works in its data folder, which tells it from another program that has got its number.
bool PrivateServer::isServerAlive() const
{
    const QString folder = workingFolder(serverProcess());
    return !folder.isEmpty() && folder == QFileInfo(m_data).canonicalFilePath();
}

// It makes the socket within a moment after its start.
bool PrivateServer::hasLostItsSocket() const
{
    const QFileInfo process(m_data + u"/postmaster.pid"_s);
    return isServerAlive() && !QFile::exists(m_socketFolder + u"/.s.PGSQL.5432"_s)
        && process.lastModified().msecsTo(QDateTime::currentDateTime()) > 3000;
}

// A server refuses to start while the number of the last one belongs to any living process. So the number becomes one
// that nobody has. The files stay: they also guard against processes of the last one that are still at work.
void PrivateServer::forgetDeadServer()
{
    for (const QString &path : { m_data + u"/postmaster.pid"_s, m_socketFolder + u"/.s.PGSQL.5432.lock"_s }) {
        QFile file(path);
        if (!file.open(QIODevice::ReadWrite | QIODevice::ExistingOnly))
            continue;
        file.readLine();
        const QByteArray rest = file.readAll();
        file.seek(0);
        file.write("2147483647\n" + rest);
        file.resize(file.pos());
    }
}

void PrivateServer::prepare(QProcess &process, const QString &program, const QStringList &arguments) const
{
    const QString path
        = programFolder(QString::fromUtf8(content(m_data + u"/PG_VERSION"_s)).trimmed()) + u'/' + program;
    const QString account = QString::fromLatin1(serverAccount);
    const QStringList asAccount{ u"--reuid"_s, account, u"--regid"_s, account, u"--init-groups"_s, path };
    process.setProgram(isRoot() ? u"setpriv"_s : path);
    process.setArguments(isRoot() ? asAccount + arguments : arguments);
    process.setWorkingDirectory(u"/"_s); // one that the account may enter
    process.setProcessChannelMode(QProcess::MergedChannels);
}
