#include "client/shell/Session.h"

#include "platform/data/Format.h"
#include "platform/data/IniFile.h"
#include "platform/data/Soon.h"
#include "platform/widgets/Guard.h"

#include <QCoreApplication>
#include <QCryptographicHash>
#include <QThread>
#include <QtGlobal>

#include <ctime>

using namespace Qt::StringLiterals;

namespace {

Branch branchOf(const Rows::Row &row)
{
    return { .id = row.text(u"fdbs"),
        .name = row.text(u"fdmch"),
        .isHeadOffice = row.isYes(u"IsNo_ZongDian"),
        .company = row.text(u"CompanyName"),
        .address = row.text(u"CompanyAddress"),
        .phone = row.text(u"PhoneNumber"),
        .entId = row.text(u"ent_id"),
        .refEntId = row.text(u"ref_ent_id") };
}

// Milliseconds that this computer has been running, also asleep: its own clock may be corrected meanwhile.
qint64 sinceStart()
{
    timespec time{};
    clock_gettime(CLOCK_BOOTTIME, &time);
    return qint64(time.tv_sec) * 1000 + time.tv_nsec / 1'000'000;
}

// Of the clients that one computer has at once, the first has place 1.
QString clientIdOf(const QString &computer, int place)
{
    const QString name = place == 1 ? computer : computer + u' ' + QString::number(place);
    return QString::fromLatin1(QCryptographicHash::hash(name.toLocal8Bit(), QCryptographicHash::Md5).toHex().first(16));
}

constexpr int mostClients = 32;

qint64 serverAhead(Database &database)
{
    const Rows told = database.run(u"select day_in(0) || to_char(localtimestamp, '\"T\"hh24:mi:ss.ms') as now"_s);
    return QDateTime::fromString(told.first().text(u"now"), Qt::ISODateWithMs).toMSecsSinceEpoch() - sinceStart();
}

} // namespace

Session::Session(Database &database, IniFile &ini, const QString &computer)
    : m_database(database)
    , m_ini(ini)
    , m_computer(computer)
{
    takeClientId();
    m_serverAhead = serverAhead(m_database);
    look();
}

void Session::setUser(const User &user)
{
    m_user = user;
    m_notices = 0;
    m_serverAhead = serverAhead(m_database); // that clock may have been corrected, too
}

// The first that no living client has. One that has just been killed still has its own for a moment.
void Session::takeClientId()
{
    const auto isFree = [this](int place) {
        m_clientId = clientIdOf(m_computer, place);
        return m_database.hold(u"workstation "_s + m_clientId);
    };
    for (int attempt = 0; attempt < 5; ++attempt) {
        if (isFree(1))
            return;
        QThread::msleep(50);
    }
    for (int place = 2; !isFree(place);)
        ++place;
}

QStringList Session::workstations() const
{
    QStringList all;
    for (int place = 1; place <= mostClients; ++place)
        all += clientIdOf(m_computer, place);
    const Rows ended = m_database.run(uR"(
        select id from unnest(string_to_array(:all, ' ')) with ordinality w (id, place)
        where id <> :own and not exists (
            select from pg_locks where locktype = 'advisory' and objsubid = 1
                and (classid::bigint << 32 | objid::bigint) = hashtextextended('workstation ' || id, 0)
                and database = (select oid from pg_database where datname = current_database()))
        order by place)"_s,
        { { u"all"_s, all.join(u' ') }, { u"own"_s, m_clientId } });
    QStringList ids{ m_clientId };
    for (const Rows::Row each : ended)
        ids += each.text(u"id");
    return ids;
}

// The database calls it void by itself: tell_clients. Who asks while a statement is under way gets what was known
// before.
const Session::Remembered &Session::remembered() const
{
    const int notices = m_database.notices(u"remembered"_s);
    if (notices == m_notices || m_database.isBusy())
        return m_remembered;
    Remembered now;
    const QList<Rows> told = m_database.runTogether({
        { uR"(select RootItemName as section, ChildItemName as name, ChildItemInputValue as value from S_ConfigList
              union all select shezdm, shezmc, shurz from gsetup)"_s },
        { u"select * from Chain_Info_FenDian where '是' in (IsNo_ZongDian, IsNo_BenDian)"_s },
    });
    for (const Rows::Row row : told.first())
        if (const QString value = row.text(u"value"); !value.isEmpty())
            now.settings.insert(row.text(u"section") + u'/' + row.text(u"name"), value);
    for (const Rows::Row row : told.last()) {
        if (row.isYes(u"IsNo_ZongDian"))
            now.headOffice = branchOf(row);
        if (row.isYes(u"IsNo_BenDian"))
            now.branch = branchOf(row);
    }
    m_remembered = now;
    if (m_database.inTransaction()) // which may take back what it has changed
        return m_remembered;
    m_notices = notices;
    if (onChanged)
        onChanged();
    return m_remembered;
}

void Session::changeSetting(const QString &section, const QString &name, const QString &value)
{
    const Values values{ { u"section"_s, section }, { u"name"_s, name }, { u"value"_s, value } };
    m_database.transaction([&] {
        m_database.run(u"update gsetup set shurz = :value where shezdm = :section and shezmc = :name"_s, values);
        m_database.run(u"update S_ConfigList set ChildItemInputValue = :value "
                       "where RootItemName = :section and ChildItemName = :name"_s,
            values);
        m_database.run(u"update dj_gsetup set shurz = :value where shezmc = :name "
                       "and djlx in (select djlx from djlxfa where runtitle = :section)"_s,
            values);
    });
}

QString Session::setting(const QString &section, const QString &name, const QString &fallback) const
{
    return remembered().settings.value(section + u'/' + name, fallback);
}

bool Session::isOn(const QString &section, const QString &name) const { return setting(section, name) == u"是"_s; }

double Session::numberSetting(const QString &section, const QString &name, double fallback) const
{
    const QString value = typedNumber(setting(section, name));
    return value.isNull() ? fallback : value.toDouble();
}

bool Session::isDeviceEdition() const { return setting(u"系统信息"_s, u"软件版本设置"_s) == u"器械版"_s; }

// Those of all functions come at once: the next window will ask for its own.
QStringList Session::operationCodes(const QString &function) const
{
    const Rows rows = m_database.recall(uR"(
        select distinct f.gnbh as function, trim(c.CaoZuoCode) collate "C" as code
        from S_Info_CaoZuo c join S_Info_gnbhVSCaoZuo f using (CaoZuoID)
        where exists (select from S_Info_ZhiYuan z where z.ZhyID = :user and z.beactive = '是') -- who has left may nothing
          and (exists (select from S_JueSe_UserList u where u.ZhyID = :user and u.jsID = 'admin')
               or exists (select from S_JueSe_UserList u join S_JueSe_QuanXianList r using (jsID)
                          join S_PermissionList_gnbh_CaoZuo p using (qxID)
                          where u.ZhyID = :user and p.gnbh = f.gnbh and p.CaoZuoID = c.CaoZuoID))
        order by 2)"_s,
        { { u"user"_s, m_user.id } });
    QStringList codes;
    for (const Rows::Row row : rows)
        if (row.text(u"function") == function)
            codes += row.text(u"code");
    return codes;
}

void Session::log(const QString &module, const QString &operation) const
{
    const auto tell = [](const DatabaseFault &fault) {
        soon(qApp, [fault] { // the database is still busy
            guarded(nullptr, [&] { throw fault; });
        });
    };
    if (onLogged)
        onLogged(module, operation);
    guarded(nullptr, [&] {
        m_database.runAside(
            { u"select SPsys_Logs(:day, :time, :user, :module, :operation, :computer, :computer, :fdbs, :mkbh)"_s,
                { { u"day"_s, today() }, { u"time"_s, time() }, { u"user"_s, m_user.name }, { u"module"_s, module },
                    { u"operation"_s, operation }, { u"computer"_s, m_computer }, { u"fdbs"_s, branch().id },
                    { u"mkbh"_s, moduleCode() } } },
            tell);
    });
}

void Session::WriteErrorMessage(
    const QString &id, const QString &number, const QString &error, const QString &title) const
{
    try {
        m_database.run(uR"(
            insert into ErrorMessage (rq, ontime, gzid, djbh, username, ErrorMessage, ErrorTitle)
            values (:day, :time, :gzid, :djbh, :user, :error, :title))"_s,
            { { u"day"_s, today() }, { u"time"_s, time() }, { u"gzid"_s, id }, { u"djbh"_s, number },
                { u"user"_s, m_user.name }, { u"error"_s, error }, { u"title"_s, title } });
    } catch (const std::exception &fault) {
        qWarning("error log: %s", fault.what());
    }
}

QDateTime Session::now() const { return QDateTime::fromMSecsSinceEpoch(sinceStart() + m_serverAhead); }

QString Session::today() const { return now().date().toString(Qt::ISODate); }

QString Session::time() const { return now().toString(u"HH:mm:ss"_s); }

Values Session::context() const
{
    return { { u"fdbs"_s, branch().id }, { u"mkbh"_s, moduleCode() }, { u"clientid"_s, m_clientId },
        { u"username"_s, m_user.name }, { u"ZhyID"_s, m_user.id }, { u"zydengji"_s, m_user.level } };
}
