#include "platform/data/DatabaseInstaller.h"

#include <QCryptographicHash>
#include <QDateTime>
#include <QDirIterator>
#include <QElapsedTimer>
#include <QRegularExpression>
#include <QThread>

using namespace Qt::StringLiterals;

namespace {

constexpr int patience = 60000; // milliseconds for the sales and reports that are under way
constexpr int rest = 300; // in which they go on

QByteArray content(const QString &path)
{
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly))
        throw DatabaseFault(u"程序文件不完整，请重新安装程序。"_s, path + u": "_s + file.errorString());
    return file.readAll();
}

QStringList filesIn(const QString &folder, const QString &pattern)
{
    QStringList files;
    for (QDirIterator each(folder, { pattern }, QDir::Files, QDirIterator::Subdirectories); each.hasNext();)
        files += each.next();
    files.sort();
    return files;
}

} // namespace

DatabaseInstaller::DatabaseInstaller(Database &database, const QDir &folder)
    : m_database(database)
    , m_folder(folder)
    , m_structure(
          filesIn(folder.filePath(u"schema"_s), u"*.sql"_s) + filesIn(folder.filePath(u"functions"_s), u"*.sql"_s))
{
    for (const QString &script : filesIn(folder.filePath(u"starter"_s), u"*.sql"_s))
        (script.contains(u"/starter/shop/")             ? m_first
                : script.contains(u"/starter/example/") ? m_example
                                                        : m_definitions)
            += script;

    const QString version = folder.filePath(u"version"_s); // only where the program carries the scripts
    m_version = QFile::exists(version) ? QString::fromUtf8(content(version)).trimmed()
                                       : QDateTime::currentDateTimeUtc().toString(u"yyyy-MM-ddTHH:mm"_s);
    QCryptographicHash hash(QCryptographicHash::Sha1);
    for (const QString &part : { u"schema"_s, u"functions"_s, u"starter"_s, u"update"_s }) {
        for (const QString &file : filesIn(folder.filePath(part), u"*"_s)) {
            hash.addData(folder.relativeFilePath(file).toUtf8());
            hash.addData(content(file));
        }
    }
    m_fingerprint = QString::fromLatin1(hash.result().toHex());
}

bool DatabaseInstaller::isNew()
{
    return m_database.run(u"select from pg_tables where schemaname = 'public' limit 1"_s).isEmpty();
}

bool DatabaseInstaller::isUpToDate()
{
    const Rows tables = m_database.run(uR"(
        select count(*) as all, count(*) filter (where tablename = 'installed_program') as ours
        from pg_tables where schemaname = 'public')"_s);
    if (tables.first().integer(u"all") == 0)
        return false;
    if (tables.first().integer(u"ours") == 0)
        throw Refused(u"数据库“%1”里是其他系统的资料，请在登录窗口的“服务器设置”里换一个数据库。"_s.arg(
            m_database.connection().database));

    const Rows installed = m_database.run(u"select version, fingerprint from installed_program"_s);
    if (installed.first().text(u"fingerprint") == m_fingerprint)
        return true;
    if (installed.first().text(u"version") > m_version)
        throw Refused(u"数据库已由较新的程序（%1）升级，本机的程序（%2）不能再使用它，请先更新本机的程序。"_s.arg(
            installed.first().text(u"version"), m_version));
    return false;
}

void DatabaseInstaller::bringUpToDate(const Progress &progress)
{
    try {
        installOrUpdate(progress);
    } catch (const DatabaseFault &fault) {
        if (fault.sqlState == u"42501")
            throw Refused(u"数据库需要升级，但用户“%1”没有修改数据表的权限。请用有此权限的用户启动一次新程序。"_s.arg(
                m_database.connection().user));
        throw;
    }
}

void DatabaseInstaller::installOrUpdate(const Progress &progress)
{
    int done = 0;
    int steps = 0;
    m_afterScript = [&] {
        if (progress)
            progress(qMin(++done, steps), steps);
    };
    m_database.transaction([&] {
        m_database.run(u"select pg_advisory_xact_lock(hashtext('installed_program'))"_s);
        if (isUpToDate())
            return;
        m_database.runScript("set local check_function_bodies = off");
        const int scripts = int(m_structure.size() + m_definitions.size());
        if (m_database.run(u"select to_regclass('installed_program') as known"_s).first().text(u"known").isEmpty()) {
            steps = scripts + int(m_first.size() + m_example.size());
            install();
        } else {
            steps = scripts + int(m_structure.size());
            update();
        }
        m_database.run(u"delete from installed_program"_s);
        m_database.run(u"insert into installed_program values (:version, :fingerprint)"_s,
            { { u"version"_s, m_version }, { u"fingerprint"_s, m_fingerprint } });
    });
}

void DatabaseInstaller::install()
{
    m_database.runScript(R"(
        create table installed_program (version text, fingerprint text);
        comment on table installed_program is 'the program that has last brought this database up to date')");
    run(m_structure + m_definitions);
    runScript(m_folder.filePath(u"update/rows.sql"_s));
    run(m_first);
    if (completeNew)
        completeNew();
    else
        run(m_example);
}

// All tables or none: who has been selling finishes first, and whoever comes then waits for the update. Each try is
// shorter than a deadlock_timeout, so that of two that wait for each other it is never the till that loses.
void DatabaseInstaller::holdTables()
{
    const QString tables = m_database
                               .run(uR"(
        select string_agg(format('%I', relname), ', ') as names from pg_class
        where relnamespace = 'public'::regnamespace and relkind in ('r', 'v') and pg_has_role(relowner, 'usage'))"_s)
                               .first()
                               .text(u"names");
    QElapsedTimer time;
    time.start();
    for (;;) {
        try {
            m_database.transaction([&] {
                m_database.runScript("set local statement_timeout = '500ms'");
                m_database.run(u"lock table "_s + tables);
                m_database.runScript("set local statement_timeout = 0");
            });
            return;
        } catch (const DatabaseFault &fault) {
            if (fault.sqlState != u"57014" && fault.sqlState != u"40P01")
                throw;
            if (time.elapsed() > patience)
                throw Refused(u"数据库需要升级，但其他客户端正在使用它。请先关闭其他客户端，再启动新程序。"_s);
        }
        QThread::msleep(rest);
    }
}

// The new program's database is made beside the old one, in a schema of its own, and compared with it.
void DatabaseInstaller::update()
{
    m_database.runScript("create schema fresh; set local search_path = fresh, public");
    run(m_structure + m_definitions);
    m_database.runScript("set local search_path = public");
    holdTables();
    runScript(m_folder.filePath(u"update/alter.sql"_s));
    run(m_structure);
    runScript(m_folder.filePath(u"update/complete.sql"_s));
    runScript(m_folder.filePath(u"update/rows.sql"_s));
    m_database.runScript("drop schema fresh cascade");
}

void DatabaseInstaller::run(const QStringList &scripts)
{
    for (const QString &script : scripts) {
        try {
            // A script that ends the transaction is found out at the end of the inner one.
            m_database.transaction([&] { runScript(script); });
        } catch (const DatabaseFault &fault) {
            throw DatabaseFault(fault.text, script + u": "_s + fault.details, fault.sqlState);
        }
        m_afterScript();
    }
}

// As psql would run it from the script's own folder; of its commands only \copy from a file, on one line.
void DatabaseInstaller::runScript(const QString &path)
{
    static const QRegularExpression copy(uR"(^\\copy\s+(.+?)\s+from\s+'([^']+)'\s*(?:with\s*)?(\(.*\))?\s*;?\s*$)"_s,
        QRegularExpression::CaseInsensitiveOption);
    QByteArray statements;
    for (const QByteArray &line : content(path).split('\n')) {
        if (!line.startsWith('\\')) {
            statements += line + '\n';
            continue;
        }
        const QRegularExpressionMatch match = copy.match(QString::fromUtf8(line));
        if (!match.hasMatch())
            throw DatabaseFault(u"程序文件有错误，请重新安装程序。"_s, u"not understood: "_s + QString::fromUtf8(line));
        m_database.runScript(std::exchange(statements, {}));
        m_database.copyIn(
            match.captured(1), match.captured(3), content(QFileInfo(path).dir().filePath(match.captured(2))));
    }
    m_database.runScript(statements + "; discard temp");
}
