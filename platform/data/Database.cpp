/*
 * Keeps one libpq connection and runs statements on it in pipeline mode while the window stays
 * alive. run, call and recall end in runTogether, which sends a batch, reads the answers still
 * owed to runAside, and then its own, in the order of sending. Before sending, ensureAlive
 * replaces a lost connection, but not inside a transaction, whose work is gone with it. Call keeps
 * a second statement from starting under the first. Failures come as DatabaseFault, Refused or
 * ConnectionLost, which tells whether the work may have been saved.
 */
#include "platform/data/Database.h"

#include "platform/data/ServerProof.h"
#include "platform/data/Statement.h"

#include <QDate>
#include <QDateTime>
#include <QElapsedTimer>
#include <QLocale>
#include <QRegularExpression>
#include <QScopedValueRollback>

#include <future>
#include <libpq-fe.h>
#include <poll.h>
#include <sys/socket.h>
#include <thread>

using namespace Qt::StringLiterals;

namespace {

QString field(const pg_result *result, int code) { return QString::fromUtf8(PQresultErrorField(result, code)); }

// The first is for work that certainly went with its transaction, the second for when the server
// may have finished it unheard.
const auto notSaved = u"与数据库服务器的连接已断开，本次操作没有保存，请再试一次。"_s,
           uncertain = u"与数据库服务器的连接已断开，不能确定刚才的操作是否已保存，请查看后再试一次。"_s;

const auto fullDisk = u"数据库服务器的磁盘已满，刚才的操作没有完成。请清理磁盘后再试。"_s;

// What a person can do something about. Anything else is told with the server's own words.
QString explained(const QString &state, const QString &said)
{
    // The keys are SQLSTATE codes of PostgreSQL, which stay the same in whatever language the
    // server speaks.
    static const QHash<QString, QString> sentences{
        { u"23505"_s, u"相同的资料已经存在，不能重复保存。"_s },
        { u"23503"_s, u"这条资料正被其他资料使用，或所引用的资料不存在。"_s },
        { u"23502"_s, u"有必填的内容没有填写。"_s },
        { u"22001"_s, u"输入的内容太长。"_s },
        { u"22P02"_s, u"输入的内容不是有效的数字或日期。"_s },
        { u"22003"_s, u"输入的数字太大。"_s },
        { u"22008"_s, u"输入的日期不正确。"_s },
        { u"22007"_s, u"输入的日期不正确。"_s },
        { u"40001"_s, u"别人正在修改相同的资料，请再试一次。"_s },
        { u"40P01"_s, u"别人正在修改相同的资料，或者数据库正在升级，请稍后再试一次。"_s },
        { u"55P03"_s, u"别人正在使用这条资料，请稍后再试。"_s },
        { u"57014"_s, u"操作已取消，没有作任何更改。"_s },
        { u"53100"_s, fullDisk },
        { u"53300"_s, u"数据库服务器的连接数已满，请稍后再试。"_s },
        { u"42501"_s, u"数据库用户没有执行此操作的权限。"_s },
    };
    const bool isFull = said.contains(u"could not write init file"_s); // it doesn't say why
    const auto known = sentences.constFind(isFull ? u"53100"_s : state);
    return known != sentences.cend() ? *known : u"数据库出错："_s + said;
}

ConnectionLost refusedConnection(const QString &state, const QString &why, const QString &said)
{
    if (state == u"57P03") {
        ConnectionLost starting(u"数据库服务器正在启动，请稍候再试。"_s, said);
        starting.isStarting = true;
        return starting;
    }
    // Class 28 is a failed login, 3D000 an unknown database and 42501 a missing right: waiting
    // helps with none of them.
    const bool areSettingsWrong = state.startsWith(u"28") || state == u"3D000" || state == u"42501";
    return ConnectionLost(areSettingsWrong
            ? u"数据库服务器拒绝了连接，请检查设置中的数据库、用户名和密码。（%1）"_s.arg(why)
            : explained(state, why),
        said);
}

// Milliseconds with a server that is being called, and with one that has been told to stop.
constexpr int untilConnected = 8000, untilCancelled = 5000;

// Travels on a line of its own. Nobody waits for that: it may be as dead as the first one.
std::future<void> cancel(pg_conn *server)
{
    // The request has its own copy of what it needs, so the thread never touches the connection.
    // The task shares it because the detached thread may outlive this call.
    const std::shared_ptr<PGcancel> request(PQgetCancel(server), PQfreeCancel);
    // Unlike that of std::async, the future of a packaged task doesn't wait when it is destroyed.
    std::packaged_task<void()> task([request] {
        char why[256];
        if (request)
            PQcancel(request.get(), why, sizeof why);
    });
    std::future<void> done = task.get_future();
    std::thread(std::move(task)).detach();
    return done;
}

} // namespace

// Gives a value in the text form PostgreSQL reads, the same for parameters, copies and the keys of
// remembered answers. A null QByteArray means SQL null, which callers tell from an empty text with
// isNull.
QByteArray serverText(const QVariant &value)
{
    if (!value.isValid() || value.isNull())
        return {};
    switch (value.typeId()) {
    case QMetaType::QByteArray:
        return "\\x" + value.toByteArray().toHex();
    case QMetaType::Double:
    case QMetaType::Float:
        return QByteArray::number(value.toDouble() + 0.0, 'f', QLocale::FloatingPointShortest); // never -0 or 1e+11
    case QMetaType::Bool:
        return value.toBool() ? "true" : "false";
    case QMetaType::QDate:
        return value.toDate().toString(Qt::ISODate).toLatin1();
    case QMetaType::QTime:
        return value.toTime().toString(u"HH:mm:ss.zzz").toLatin1();
    case QMetaType::QDateTime:
        return value.toDateTime().toString(u"yyyy-MM-dd HH:mm:ss.zzz").toLatin1();
    default: {
        // PostgreSQL texts can't hold a zero character, and a parameter would end at it.
        const QByteArray text = value.toString().remove(QChar(0)).toUtf8();
        // An empty text must not come out as a null QByteArray, or it would be stored as null.
        return text.isNull() ? QByteArray("") : text;
    }
    }
}

// PostgreSQL folds unquoted names to small letters, so the quoted name has to be folded here to
// meet them. A quotation mark inside is doubled: a"b becomes "a""b".
QString quotedName(const QString &name) { return u'"' + name.toLower().replace(u'"', u"\"\""_s) + u'"'; }

// One at a time: a timer that asks for something while a statement is under way would swallow its answer.
class Database::Call
{
public:
    explicit Call(Database &database)
        : m_database(database)
    {
        // Thrown before the constructor is done, so no destructor runs and the mark of the call
        // under way stays set.
        if (database.m_busy)
            throw DatabaseFault(u"上一个操作还没有完成，请稍候。"_s, u"a second call while one is under way"_s);
        database.m_busy = true;
    }
    ~Call() { m_database.m_busy = false; }

private:
    Database &m_database;
};

static QStringList &serversWithoutProof()
{
    // One list for the whole process: a host that is entered counts for each later connection.
    static QStringList hosts;
    return hosts;
}

void goOnWithoutProof(const QString &host) { serversWithoutProof() += host; }

// With "require" libpq doesn't log in unless the server proves itself by channel binding, which
// takes TLS and SCRAM. On the same machine, and for hosts passed to goOnWithoutProof, it is used
// where it is offered.
const char *channelBinding(const Connection &server)
{
    const bool isLocal = server.host.isEmpty() || server.host.startsWith(u'/')
        || QStringList{ u"localhost"_s, u"127.0.0.1"_s, u"::1"_s }.contains(server.host);
    return isLocal || serversWithoutProof().contains(server.host) ? "prefer" : "require";
}

Database::Database(const Connection &connection)
    : m_connection(connection)
    , m_server(nullptr, PQfinish)
{
    connect();
}

Database::~Database() = default;

void Database::connect()
{
    const auto text = [](const QString &value) { return value.toUtf8(); };
    // These need names of their own: the array below only points into them, so they must live
    // until the connection is started.
    const QByteArray host = text(m_connection.host), port = QByteArray::number(m_connection.port),
                     name = text(m_connection.database), user = text(m_connection.user),
                     password = text(m_connection.password);
    const char *keys[]
        = { "host", "port", "dbname", "user", "password", "channel_binding", "client_encoding", "connect_timeout",
              "keepalives_idle", "keepalives_interval", "tcp_user_timeout", "application_name", "options", nullptr };
    // A pulled cable is noticed after ten seconds. The server, too, notices when the client's machine is gone, and
    // frees what it held.
    const char *values[]
        = { host, port, name, user, password, channelBinding(m_connection), "UTF8", "8", "5", "2", "10000", "client",
              "-c datestyle=ISO,YMD -c client_min_messages=warning -c jit=off -c tcp_keepalives_idle=20 -c "
              "tcp_keepalives_interval=5 "
              "-c tcp_keepalives_count=4 -c tcp_user_timeout=40000 -c idle_in_transaction_session_timeout=5min "
              "-c client_connection_check_interval=10s",
              nullptr };
    // The keys and values match by position and both end with a null pointer. An earlier
    // connection is closed here.
    m_server.reset(PQconnectStartParams(keys, values, 0));
    PQsetErrorVerbosity(server(), PQERRORS_VERBOSE); // a refusal has its code, in whatever language
    finishConnecting();
    // What was learnt or still awaited on the old connection doesn't hold for the new one.
    m_inputs.clear();
    m_unheard.clear();
    PQsetErrorVerbosity(server(), PQERRORS_DEFAULT);
    if (PQstatus(server()) != CONNECTION_OK) {
        const QString said = QString::fromUtf8(PQerrorMessage(server())).trimmed();
        // Finds the code in a message such as "FATAL:  28P01: password...". FATAL is excluded
        // because it has five capital letters itself and would pass for a code.
        static const QRegularExpression refusal(u":\\s+((?!FATAL)[0-9A-Z]{5}): (.*)"_s),
            noProof(u"channel binding|通道绑定"_s);
        if (const QRegularExpressionMatch refused = refusal.match(said); refused.hasMatch())
            throw refusedConnection(refused.captured(1), refused.captured(2), said);
        if (noProof.match(said).hasMatch())
            throw ConnectionLost(u"为了不泄露密码，没有登录数据库服务器。请在服务器的 postgresql.conf 里设置 ssl = on，"
                                 "在 pg_hba.conf 里设置 hostssl 和 scram-sha-256，再重新设置数据库用户的密码。"_s,
                said, unproven);
        throw ConnectionLost(u"不能连接数据库服务器，请检查服务器是否已开机、网络是否正常。"_s, said);
    }
}

// The window lives meanwhile, and its user may give up.
void Database::finishConnecting()
{
    QElapsedTimer time;
    time.start();
    bool goesOn = PQstatus(server()) != CONNECTION_BAD;
    // libpq wants the first wait to be for writing, as if PQconnectPoll had just asked for it.
    for (auto step = PGRES_POLLING_WRITING; goesOn && step != PGRES_POLLING_OK && step != PGRES_POLLING_FAILED;) {
        pollfd socket{ PQsocket(server()), short(step == PGRES_POLLING_READING ? POLLIN : POLLOUT), 0 };
        // Each 50 ms without news whileWaiting is asked, until it says no or 8 seconds are over.
        // The connection is then unfinished, its status isn't OK, and connect throws.
        if (poll(&socket, 1, 50) > 0)
            step = PQconnectPoll(server());
        else
            goesOn = time.elapsed() < untilConnected && (!whileWaiting || whileWaiting(int(time.elapsed())));
    }
    if (afterWaiting)
        afterWaiting();
}

// Tells only what libpq already knows; isLost looks at the socket as well.
bool Database::isAway() const { return PQstatus(server()) != CONNECTION_OK; }

// The farewell of a server comes before the closed socket, so one look isn't enough.
bool Database::isLost()
{
    for (;;) {
        pollfd socket{ PQsocket(server()), POLLIN, 0 };
        if (PQstatus(server()) != CONNECTION_OK || socket.fd < 0)
            return true;
        // Doesn't wait. With nothing left to read and no sign of an end, the connection counts as
        // alive.
        if (poll(&socket, 1, 0) <= 0)
            return false;
        if (!PQconsumeInput(server()))
            return true;
        // So this function may also call the OnFailure handlers of runAside.
        if (!m_unheard.isEmpty() && !PQisBusy(server())) // behind the farewell nobody could read it
            hearRest();
    }
}

void Database::ensureAlive()
{
    if (!isLost())
        return;
    // A new connection would carry out the rest of the work without its beginning. m_broken makes
    // the transaction fail even if the caller swallows this exception.
    if (m_depth > 0) {
        m_broken = true;
        throw ConnectionLost(notSaved, u"lost in a transaction"_s);
    }
    // Statements sent aside may or may not have been carried out. The list is cleared, so the next
    // call can connect anew.
    if (!m_unheard.isEmpty()) {
        m_unheard.clear();
        ++m_lostAnswers;
        throw ConnectionLost(uncertain, u"lost with what ran aside"_s);
    }
    // Read before connect replaces the connection; takeOver needs it to find the old process.
    const int before = PQbackendPID(server());
    if (m_connection.wake)
        m_connection.wake();
    connect();
    takeOver(before);
}

// After a cut the server may go on with the lost connection for a while, and with all that it holds. What it would have
// told meanwhile, nobody has heard.
void Database::takeOver(int lostProcess)
{
    // For each held name the first statement ends the old process, if it still has the lock, and
    // waits up to 2 seconds for that; the second takes the lock. libpq is called directly, since a
    // Call may be active and the new connection isn't in pipeline mode yet.
    const QByteArray lost = QByteArray::number(lostProcess);
    for (const QString &each : std::as_const(m_held)) {
        const QByteArray name = each.toUtf8();
        const char *const values[] = { lost.constData(), name.constData() };
        // Both statements get the same two parameters. The condition on $1 in the second is always
        // true and is there because PostgreSQL can't find the type of a parameter that isn't used.
        for (const char *const sql : { R"(
                select pg_terminate_backend(pid, 2000) from pg_locks where locktype = 'advisory' and pid = $1::integer
                    and (classid::bigint << 32 | objid::bigint) = hashtextextended($2, 0))",
                 "select pg_try_advisory_lock(hashtextextended($2, 0)) where $1 <> ''" })
            PQclear(PQexecParams(server(), sql, 2, nullptr, values, nullptr, nullptr, 0));
    }
    for (auto each = m_notices.begin(); each != m_notices.end(); ++each) {
        PQclear(PQexec(server(), (u"listen "_s + quotedName(each.key())).toUtf8()));
        // Counts as a notice, so whoever compares the numbers, as recallTogether does, takes what
        // it has for old.
        ++*each;
    }
}

// The first question opens the channel. It counts as a notice, too: what was read before may be old.
int Database::notices(const QString &channel)
{
    if (!m_notices.contains(channel)) {
        runAside({ u"listen "_s + quotedName(channel) });
        m_notices.insert(channel, 1);
    }
    // Called for what it reads from the socket, not for its answer. During a call the reading is
    // left to that call.
    if (!m_busy)
        isLost();
    hearNotices();
    return m_notices.value(channel);
}

void Database::hearNotices()
{
    // The texts are copied before the notice is freed, so onTold may take its time or throw.
    while (PGnotify *const notice = PQnotifies(server())) {
        const QString channel = QString::fromUtf8(notice->relname), text = QString::fromUtf8(notice->extra);
        const bool isOwn = notice->be_pid == PQbackendPID(server());
        PQfreemem(notice);
        // All notices count, but only one that this very connection sent, with a text, goes to
        // onTold.
        ++m_notices[channel];
        if (isOwn && !text.isEmpty() && onTold)
            onTold(channel, text);
    }
}

bool Database::hold(const QString &name)
{
    // The lock belongs to the session and the try doesn't wait: false means that somebody else has
    // it. m_held keeps a name once for each hold, so the server is asked only the first time.
    if (!m_held.contains(name)
        && !run(u"select pg_try_advisory_lock(hashtextextended(:name, 0))"_s, { { u"name"_s, name } })
                .first()
                .value(0)
                .toBool())
        return false;
    m_held += name;
    return true;
}

void Database::letGo(const QString &name)
{
    const QScopedValueRollback quiet(whileWaiting, {}); // for answers that are on their way
    // The server lets go with the last of several holds on the same name.
    if (m_held.removeOne(name) && !m_held.contains(name))
        runAside({ u"select pg_advisory_unlock(hashtextextended(:name, 0))"_s, { { u"name"_s, name } } });
}

// Waits for the results of one statement and gives the one that counts. Meanwhile whileWaiting may
// end it: a false answer sends one request to cancel, and the loop goes on until the server has
// stopped.
std::shared_ptr<pg_result> Database::answer()
{
    QElapsedTimer time;
    time.start();
    bool hasAsked = false;
    qint64 lastAsked = 0, cancelledAt = 0;
    std::future<void> cancelling;
    const auto isOnItsWay = [&] { // a request that arrives later would hit the next statement
        return cancelling.valid() && cancelling.wait_for(std::chrono::seconds(0)) != std::future_status::ready;
    };
    while (PQisBusy(server()) || isOnItsWay()) {
        pollfd socket{ PQsocket(server()), POLLIN, 0 };
        // Without whileWaiting nobody needs to be asked, so the wait has no limit.
        const bool hears = poll(&socket, 1, whileWaiting ? 50 : -1) > 0;
        if (hears && !PQconsumeInput(server()))
            break;
        if (!whileWaiting || (hears && time.elapsed() - lastAsked < 50)) // many rows come without a rest
            continue;
        hasAsked = true;
        lastAsked = time.elapsed();
        const bool goesOn = whileWaiting(int(lastAsked));
        // The server had 5 seconds to stop. Shutting the socket down ends the wait, as libpq then
        // sees the connection fail.
        if (cancelling.valid() && lastAsked > cancelledAt + untilCancelled) {
            shutdown(socket.fd, SHUT_RDWR); // and is found lost
        } else if (!goesOn && !cancelling.valid()) {
            cancelling = cancel(server());
            cancelledAt = lastAsked;
        }
    }
    if (hasAsked && afterWaiting)
        afterWaiting();
    // The last answer counts; the first failure wins over it.
    std::shared_ptr<pg_result> last;
    // A null pointer ends the results of one statement, so it has to be read, or the next call
    // would meet it.
    while (pg_result *next = PQgetResult(server())) {
        const std::shared_ptr<pg_result> result(next, PQclear);
        const ExecStatusType status = PQresultStatus(next);
        if (!last || PQresultStatus(last.get()) != PGRES_FATAL_ERROR)
            last = result;
        // In a copy PQgetResult would give this same state again and again. The data has to go
        // first.
        if (status == PGRES_COPY_IN || status == PGRES_COPY_OUT)
            break;
    }
    checkConnection(!last);
    return last;
}

// Throws when the server is gone.
void Database::checkConnection(bool isSilent)
{
    if (!isSilent && PQstatus(server()) == CONNECTION_OK)
        return;
    // An open transaction is rolled back when its connection ends, so nothing was saved, unless
    // the commit was already on its way. Outside a transaction the statement may have been carried
    // out without its answer arriving.
    m_broken = m_depth > 0;
    const bool certain = m_broken && !m_committing;
    m_lostAnswers += !certain;
    const QString said = QString::fromUtf8(PQerrorMessage(server()));
    if (said.contains(u"No space left"_s))
        throw ConnectionLost(fullDisk, said);
    throw ConnectionLost(certain ? notSaved : uncertain, said);
}

QString Database::installedProgram()
{
    return run(u"select fingerprint from installed_program"_s).first().text(u"fingerprint");
}

// Asked on a line of its own: this one may be in a transaction that has just failed.
bool Database::isOutdated() const
{
    if (m_connection.program.isEmpty())
        return false;
    try {
        Connection aside = m_connection;
        // Without a program the second connection doesn't ask this question in turn, which would
        // open a third.
        aside.program.clear();
        return Database(aside).installedProgram() != m_connection.program;
    } catch (const DatabaseFault &) {
        // When the question can't be answered, the caller tells the first failure as it is.
        return false;
    }
}

void Database::check(pg_result *result) const
{
    if (PQresultStatus(result) != PGRES_FATAL_ERROR)
        return;
    const QString state = field(result, PG_DIAG_SQLSTATE), said = field(result, PG_DIAG_MESSAGE_PRIMARY);
    if (state == u"RF001"_s) {
        Refused refused(said, field(result, PG_DIAG_MESSAGE_DETAIL));
        refused.line = field(result, PG_DIAG_MESSAGE_HINT);
        throw refused;
    }
    const QString details
        = QStringList{ said, field(result, PG_DIAG_MESSAGE_DETAIL), field(result, PG_DIAG_CONTEXT) }.join(u'\n');
    // Class 42 is about statements that don't fit the database, so a newer program may have
    // changed it. Only then is a second connection worth its time.
    const bool isUnknown = state.startsWith(u"42") && state != u"42501"; // a function, table or column, or their types
    if (isUnknown && isOutdated())
        throw DatabaseFault(u"数据库已由新程序升级，请关闭程序后重新打开。"_s, details, outdatedProgram);
    throw DatabaseFault(explained(state, said), details, state);
}

void Database::send(const QList<Query> &queries)
{
    QList<std::pair<QByteArray, QList<QByteArray>>> messages; // all is right before any of it goes
    for (const Query &query : queries) {
        const Statement statement = parsed(query.sql);
        QList<QByteArray> texts;
        // The names give the order of the parameters, and one that is used but has no value is
        // found before anything is sent.
        for (const QString &name : statement.names) {
            if (!query.values.contains(name))
                throw DatabaseFault(u"语句的参数没有值："_s + name, query.sql);
            texts += serverText(query.values.value(name));
        }
        messages += { statement.text, texts };
    }
    // The last point at which a lost connection can be replaced unseen: from here on the server
    // may have received something.
    ensureAlive();
    PQenterPipelineMode(server());
    for (const auto &[text, texts] : std::as_const(messages)) {
        QList<const char *> sent;
        // A null pointer is SQL null. The others point into messages, which outlives the loop.
        for (const QByteArray &each : texts)
            sent += each.isNull() ? nullptr : each.constData();
        PQsendQueryParams(server(), text, int(sent.size()), nullptr, sent.constData(), nullptr, nullptr, 0);
    }
    // Ends the batch. After a failure the server skips everything up to this mark, and outside a
    // transaction the statements before it are saved together or not at all.
    if (!PQpipelineSync(server()))
        checkConnection(true);
}

// Of what was sent together. After a failure the server has left out the rest.
QList<Rows> Database::heard(qsizetype count)
{
    QList<std::shared_ptr<pg_result>> results;
    for (qsizetype i = 0; i < count; ++i)
        results += answer();
    for (;;) { // what fails only at the commit comes behind the answers
        const std::shared_ptr<pg_result> end(PQgetResult(server()), PQclear);
        checkConnection(); // its farewell looks like an answer
        // The mark that send set. It must be read, too, or it would stand in front of the next
        // answers.
        if (end && PQresultStatus(end.get()) == PGRES_PIPELINE_SYNC)
            break;
        if (end)
            results += end;
    }
    QList<Rows> rows;
    for (const std::shared_ptr<pg_result> &result : std::as_const(results)) {
        // Checked only after everything up to the mark has been read, so a throw leaves nothing
        // behind for the next call.
        check(result.get());
        rows += Rows(result);
    }
    return rows;
}

void Database::hearRest()
{
    // Each entry stands for one batch of one statement, in the order of sending. A lost connection
    // ends the loop, since no further answers can come; another failure goes to its own handler,
    // or nowhere when it has none.
    for (const OnFailure &onFailure : std::exchange(m_unheard, {})) {
        try {
            heard(1);
        } catch (const ConnectionLost &) {
            throw;
        } catch (const DatabaseFault &fault) {
            if (onFailure)
                onFailure(fault);
        }
    }
}

Rows Database::run(const QString &sql, const Values &values) { return runTogether({ { sql, values } }).first(); }

QList<Rows> Database::runTogether(const QList<Query> &queries, const std::function<void()> &meanwhile)
{
    const Call only(*this);
    ++m_roundTrips;
    send(queries);
    std::exception_ptr fault;
    try {
        if (meanwhile)
            meanwhile();
    } catch (...) {
        // Kept until the answers are read, or the next statement would take them for its own.
        fault = std::current_exception();
    }
    // What was sent aside went first, so its answers come first.
    hearRest();
    const QList<Rows> answers = heard(queries.size());
    hearNotices();
    if (!fault)
        return answers;
    // The statements went through, but the caller gets the exception instead of their answers.
    ++m_lostAnswers;
    std::rethrow_exception(fault);
}

void Database::runAside(const Query &query, const OnFailure &onFailure)
{
    const Call only(*this);
    send({ query });
    // Added even when the handler is empty, because hearRest reads one answer for each entry.
    m_unheard += onFailure;
}

Rows Database::recall(const QString &sql, const Values &values) { return recallTogether({ { sql, values } }).first(); }

QList<Rows> Database::recallTogether(const QList<Query> &queries)
{
    if (m_depth > 0) // which may have changed them
        return runTogether(queries);
    // Any notice on this channel since the last call, or a new connection, raises the number and
    // empties the memory.
    if (const int notice = notices(u"remembered"_s); std::exchange(m_recalledAt, notice) != notice)
        m_recalled.clear();
    QStringList keys, news;
    QList<Query> unknown;
    for (const Query &query : queries) {
        QString key = query.sql;
        // The values are part of the key, parted by a zero character, which serverText takes out
        // of texts.
        for (const Values::Value &each : query.values)
            key += QChar(0) + each.name + u'=' + QString::fromUtf8(serverText(each.value));
        keys += key;
        // The same question twice in one call is sent once, and both places get its answer below.
        if (m_recalled.contains(key) || news.contains(key))
            continue;
        news += key;
        unknown += query;
    }
    // Answers come in the order of unknown, which is that of news. If the call throws, nothing is
    // remembered.
    if (!unknown.isEmpty())
        for (const QList<Rows> answers = runTogether(unknown); const Rows &answer : answers)
            m_recalled.insert(news.takeFirst(), answer);
    QList<Rows> all;
    for (const QString &key : std::as_const(keys))
        all += m_recalled.value(key);
    return all;
}

Rows Database::call(const QString &function, const Values &values)
{
    QStringList inputs;
    // Inputs go by name, so their order doesn't matter. For a function f with the value a the
    // statement is: select * from "f"("a" => :a).
    for (const Values::Value &each : values)
        inputs += quotedName(each.name) + u" => :"_s + each.name;
    return run(u"select * from "_s + quotedName(function) + u'(' + inputs.join(u", "_s) + u')', values);
}

Rows Database::callDeclared(const QString &function, const Values &values)
{
    Values declared;
    // Values the function has no input for are left out. An input without a value isn't passed, so
    // its default applies, if it has one.
    for (const QString &name : inputsOf(function))
        if (values.contains(name))
            declared.set(name, values.value(name));
    return call(function, declared);
}

const QStringList &Database::inputsOf(const QString &function)
{
    const QString key = function.toLower();
    if (!m_inputs.contains(key)) { // all at once: the next ones will be asked for, too
        // pronargs counts inputs only, which leaves out the output columns that follow them. Of
        // several functions with one name the lowest oid counts.
        const Rows found = run(uR"(
            select distinct on (proname) proname, array_to_string(proargnames[1:pronargs], ',') as names from pg_proc
            where pg_function_is_visible(oid) and pronamespace <> cast('pg_catalog' as regnamespace) order by proname, oid)"_s);
        for (const Rows::Row row : found)
            m_inputs.insert(row.text(u"proname"), row.text(u"names").split(u',', Qt::SkipEmptyParts));
    }
    // Static, as a reference to it is returned. An unknown function gets this empty list and is
    // looked up again next time.
    static const QStringList none;
    const auto known = m_inputs.constFind(key);
    return known == m_inputs.cend() ? none : *known;
}

void Database::transaction(const std::function<void()> &work)
{
    // Inner calls become savepoints named after their depth: the first one inside a transaction is
    // level_1.
    const QString savepoint = u"level_%1"_s.arg(m_depth);
    const bool outer = m_depth == 0;
    runAside({ outer ? u"begin"_s : u"savepoint "_s + savepoint });
    // Raised only after the begin is sent, since ensureAlive may still replace a lost connection
    // at depth 0.
    ++m_depth;
    if (outer)
        m_broken = false;
    try {
        work();
        // Catches the case that work, or a nested transaction, swallowed the loss.
        if (m_broken)
            throw ConnectionLost(notSaved, u"lost in a transaction"_s);
        if (PQtransactionStatus(server()) == PQTRANS_INERROR) // a commit would roll back and answer as if all were well
            throw DatabaseFault(
                u"本次操作中有一步失败，没有保存。"_s, u"a failure inside the transaction was ignored"_s);
        // Only the outermost commit saves anything. If the connection is lost during it, the
        // outcome is unknown, and checkConnection says so.
        m_committing = outer;
        run(outer ? u"commit"_s : u"release savepoint "_s + savepoint);
        m_committing = false;
        --m_depth;
    } catch (...) {
        m_committing = false;
        --m_depth;
        // With a lost connection there is nothing left to roll back, and at depth 0 run would only
        // connect again.
        if (!m_broken) {
            try {
                run(outer ? u"rollback"_s : u"rollback to savepoint "_s + savepoint);
            } catch (const DatabaseFault &) {
                // A connection that is gone has rolled back by itself; the first failure is the one to tell.
            }
        }
        throw;
    }
}

void Database::abandon()
{
    // The busy mark goes first, or run would refuse the rollback. The depth is 0 before it, so a
    // lost connection is replaced instead of throwing.
    m_busy = m_committing = m_broken = false;
    if (std::exchange(m_depth, 0) > 0)
        run(u"rollback"_s);
}

// Scripts and copies don't travel with others.
void Database::startAlone()
{
    // The order matters: libpq leaves pipeline mode only when no answers are outstanding. The next
    // send enters it again.
    ensureAlive();
    hearRest();
    PQexitPipelineMode(server());
    ++m_roundTrips;
}

qint64 Database::copyIn(const QString &table, const QStringList &columns, const QList<QVariantList> &rows)
{
    QByteArray text;
    for (const QVariantList &row : rows) {
        for (qsizetype i = 0; i < columns.size(); ++i) {
            if (i > 0)
                text += '\t';
            // A row shorter than the list of columns is filled up with nulls.
            const QByteArray value = serverText(i < row.size() ? row.at(i) : QVariant());
            if (value.isNull()) {
                // The mark for null in the text format of copy. A value that really reads \N has
                // its backslash doubled below and stays a text.
                text += "\\N";
                continue;
            }
            // Going byte by byte is right for UTF-8, whose longer characters contain no bytes
            // below 128.
            for (const char c : value) {
                switch (c) {
                case '\\':
                    text += "\\\\";
                    break;
                case '\t':
                    text += "\\t";
                    break;
                case '\n':
                    text += "\\n";
                    break;
                case '\r':
                    text += "\\r";
                    break;
                default:
                    text += c;
                }
            }
        }
        text += '\n';
    }
    QStringList names;
    for (const QString &column : columns)
        names += quotedName(column);
    return copyIn(quotedName(table) + u" ("_s + names.join(u", "_s) + u')', {}, text);
}

qint64 Database::copyIn(const QString &target, const QString &options, const QByteArray &text)
{
    const Call only(*this);
    startAlone();
    const QString command
        = u"copy "_s + target + u" from stdin"_s + (options.isEmpty() ? QString() : u" with "_s + options);
    PQsendQuery(server(), command.toUtf8());
    // Comes back as soon as the server is ready for data; a wrong table or column throws here,
    // before any is sent.
    check(answer().get());
    // Pieces of 1 MiB, as the length is passed as an int: 2.5 MiB go as 1, 1 and 0.5.
    constexpr qsizetype piece = 1 << 20;
    for (qsizetype at = 0; at < text.size(); at += piece)
        if (PQputCopyData(server(), text.constData() + at, int(qMin(piece, text.size() - at))) != 1)
            break;
    PQputCopyEnd(server(), nullptr);
    ++m_roundTrips;
    // Values that were refused are told here, after the end of the data, and then no row has been
    // stored.
    const std::shared_ptr<pg_result> copied = answer();
    check(copied.get());
    return QByteArray(PQcmdTuples(copied.get())).toLongLong();
}

void Database::runScript(const QByteArray &sql)
{
    const Call only(*this);
    startAlone();
    // Without parameters one text may hold several statements. answer gives the first failure
    // among them, or the last result.
    PQsendQuery(server(), sql);
    check(answer().get());
}
