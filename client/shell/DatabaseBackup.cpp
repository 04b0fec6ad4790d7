#include "client/shell/DatabaseBackup.h"

#include "client/shell/Session.h"
#include "platform/data/ServerProof.h"
#include "platform/widgets/Progress.h"

#include <QDateTime>
#include <QDir>
#include <QFileInfo>
#include <QProcess>
#include <QScopeGuard>
#include <QStandardPaths>
#include <cstring>

using namespace Qt::StringLiterals;

// The newest one: an older one refuses a newer server.
static QString dumpProgram()
{
    const QDir versions(u"/usr/lib/postgresql"_s);
    QStringList names = versions.entryList(QDir::Dirs | QDir::NoDotAndDotDot);
    std::sort(names.begin(), names.end(), [](const QString &a, const QString &b) { return a.toInt() > b.toInt(); });
    for (const QString &name : std::as_const(names))
        if (const QString path = versions.filePath(name + u"/bin/pg_dump"_s); QFile::exists(path))
            return path;
    const QString path = QStandardPaths::findExecutable(u"pg_dump"_s);
    if (path.isEmpty())
        throw Refused(u"备份数据库失败!\n这台电脑上没有备份程序 pg_dump，请安装 PostgreSQL 客户端。"_s);
    return path;
}

QString backUp(const Connection &connection, const QString &folder, const std::function<void()> &whileWaiting)
{
    const QString path = QDir(folder).filePath(
        connection.database + u'_' + QDateTime::currentDateTime().toString(u"yyyyMMddHHmmss"_s) + u".backup"_s);
    if (!QFileInfo(folder).isWritable())
        throw Refused(u"备份数据库失败!\n不能写入文件夹："_s + folder);
    const QString unfinished = path + u".tmp"_s;
    if (QFile::exists(path) || QFile::exists(unfinished))
        throw Refused(u"备份数据库失败!\n刚才已经有一次备份，请稍后再试。"_s);

    const auto tidy = qScopeGuard([&] { QFile::remove(unfinished); });
    QFile(unfinished).open(QFile::WriteOnly, QFile::ReadOwner | QFile::WriteOwner); // the whole shop is in it
    QProcess dump; // its end kills the program
    QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
    environment.insert(u"PGPASSWORD"_s, connection.password); // arguments can be read by everybody
    environment.insert(u"PGCHANNELBINDING"_s, QString::fromLatin1(channelBinding(connection)));
    dump.setProcessEnvironment(environment);
    dump.start(dumpProgram(),
        { u"--format=custom"_s, u"--no-password"_s, u"--host"_s, connection.host, u"--port"_s,
            QString::number(connection.port), u"--username"_s, connection.user, u"--file"_s, unfinished,
            connection.database });
    while (dump.state() != QProcess::NotRunning && !dump.waitForFinished(50))
        if (whileWaiting)
            whileWaiting();
    if (dump.exitStatus() != QProcess::NormalExit || dump.exitCode() != 0 || !QFile::rename(unfinished, path)) {
        const QString error = QString::fromUtf8(dump.readAllStandardError()).trimmed();
        throw Refused(u"备份数据库失败!\n"_s
            + (error.contains(QString::fromLocal8Bit(std::strerror(ENOSPC)))
                    ? u"磁盘已满，请换一个位置，或先删除旧的备份："_s + folder
                    : error));
    }
    return path;
}

QString backUp(QWidget *at, const Session &session, const QString &folder)
{
    Progress progress(at, u"数据备份中,请勿关闭当前页面!!!"_s, Progress::CanCancel);
    const QString path = backUp(session.database().connection(), folder, [&] { progress.step(0, 0); });
    session.log(u"数据备份"_s, path);
    return path;
}
