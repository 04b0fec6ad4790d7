/*
 * Sends SQL either to the shop's own database or, through the middleware, to the database of a
 * node, and hands back the same kinds of result for both. The constructor settles which one it is,
 * and an empty m_id stands for the own database from then on. Remote work goes through ask, which
 * runs a question in the background, waits for it in a progress window and turns a failure into
 * Refused. Reading, running and replacing wrap their work as such a question, or go straight to
 * the session's database.
 */
#include "client/nodes/NodeDatabase.h"

#include "client/shell/Session.h"
#include "exchange/nodes/MiddlewareSettings.h"
#include "platform/data/Database.h"
#include "platform/widgets/Progress.h"

#include <QCoreApplication>
#include <libpq-fe.h>

using namespace Qt::StringLiterals;

namespace {

// Those that the statement names.
TParcel parcelOf(const NodeDatabase::Statement &step)
{
    // The search ignores case, so a value named code goes along for :Code. Values that the
    // statement doesn't name stay behind, so one set of values can serve several statements.
    TParcel parcel;
    for (const Values::Value &each : step.values)
        if (step.sql.contains(u':' + each.name, Qt::CaseInsensitive))
            parcel.set(each.name, each.value);
    return parcel;
}

// As if the shop's own database had answered.
Rows rowsOf(const ParcelTable &table)
{
    enum ServerType { Text = 25, Int8 = 20, Numeric = 1700 };
    // An empty libpq result is filled by hand so that callers of read get Rows either way. The
    // shared pointer frees it with PQclear.
    const std::shared_ptr<pg_result> result(PQmakeEmptyPGresult(nullptr, PGRES_TUPLES_OK), PQclear);
    // The column descriptions only point at these bytes, so the list has to live until
    // PQsetResultAttrs has copied them.
    QList<QByteArray> names;
    QList<PGresAttDesc> columns;
    for (const ParcelTable::Column &column : table.columns()) {
        const bool isWhole = column.type == ftInteger || column.type == ftSmallint || column.type == ftLargeint;
        const bool isNumber = column.type == ftFloat || column.type == ftBCD;
        names += column.name.toUtf8();
        columns += PGresAttDesc();
        columns.last().name = names.last().data();
        // Whole numbers of each width become Int8, and types that aren't listed above, such as
        // dates, travel as text.
        columns.last().typid = isWhole ? Int8 : isNumber ? Numeric : Text;
    }
    // The columns have to be set before the first value, since PQsetvalue refuses a field number
    // that the result doesn't know. Rows then have to come in order from 0, as it can add a row
    // only directly after the last.
    PQsetResultAttrs(result.get(), int(columns.size()), columns.data());
    for (const ParcelTable::Row row : table)
        for (int i = 0; i < columns.size(); ++i) {
            QByteArray value = serverText(row.value(i));
            // A length of -1 makes an SQL null, which differs from an empty text of length 0.
            PQsetvalue(result.get(), row.row, i, value.isNull() ? nullptr : value.data(),
                value.isNull() ? -1 : int(value.size()));
        }
    return Rows(result);
}

} // namespace

NodeDatabase::NodeDatabase(QWidget *at, Session &session, Place place)
    : m_at(at)
    , m_session(session)
    , m_nodes(place == Own ? nullptr : session.middleware())
{
    // Without nodes m_id stays empty, so isRemote() is false and each call goes to the own
    // database.
    if (!m_nodes)
        return;
    const TUserConnection &connection = m_nodes->UserConn;
    // The head office gets its ids even while the connection is down. It then stays remote and ask
    // refuses, instead of the shop's data being taken for the head office's.
    if (place == HeadOffice) {
        m_node = connection.RootNodeId;
        m_id = m_nodes->RootNodeDataBaseID;
    } else if (connection.Connected) { // else the same database is reached without the node
        m_node = connection.UserNodeId;
        m_id = m_nodes->UserNodeDataBaseID;
    }
}

bool NodeDatabase::isConnected() const { return !isRemote() || m_nodes->UserConn.Connected; }

void NodeDatabase::ask(const Question &question, const QString &problem) const
{
    // Callers need isRemote() to be true, because m_nodes is used from here on and is null where
    // there are no nodes.
    if (!isConnected())
        throw Refused(u"现在没有连接到总店，请稍后再试！"_s);
    const auto database = std::make_shared<TRemoteUniDac>();
    database->UserConn = &m_nodes->UserConn;
    database->TargetNodeId = m_node;
    database->TargetDatabaseId = m_id;
    const auto failure = std::make_shared<std::optional<QString>>(); // empty when there was none
    // The lambda copies the question and the shared pointers, not references to locals, since it
    // may still run after this method has been left.
    m_nodes->Questions.start([=] {
        QString code, reason;
        try {
            if (!question(*database))
                database->GetLastError(code, reason);
        } catch (const MergeError &error) {
            database->GetLastError(code, reason);
            reason = error.text();
        }
        // An empty code means success and gives an empty text. Otherwise code 12 with reason x
        // becomes 12-x, provided that the server answered at all.
        const QString told = code.isEmpty() ? QString()
            : database->IsAnswered()        ? code + u'-' + reason
                                            : u"服务器没有应答，请稍后再试！"_s;
        // The result is set by the application's event loop, the one that the wait below keeps
        // turning, so failure needs no lock.
        QMetaObject::invokeMethod(
            qApp, [=] { *failure = told; }, Qt::QueuedConnection);
    });
    Progress progress(m_at, u"正在等待服务器应答..."_s, Progress::CanCancel);
    progress.waitFor([&] { return failure->has_value(); });
    if (!(*failure)->isEmpty())
        throw Refused(problem + **failure);
}

Rows NodeDatabase::read(const QString &sql, const Values &values, const QString &problem) const
{
    return isRemote() ? rowsOf(table(sql, values, problem)) : m_session.database().run(sql, values);
}

ParcelTable NodeDatabase::table(const QString &sql, const Values &values, const QString &problem) const
{
    const auto table = std::make_shared<ParcelTable>();
    // The parcel is made before the question starts, and the table is shared with it, so a late
    // answer still has somewhere to go.
    ask(
        [=, names = parcelOf({ sql, values })](TRemoteUniDac &database) {
            database.ParamParcel = names;
            return database.ReadDataset(sql, *table);
        },
        problem);
    return *table;
}

void NodeDatabase::run(const QList<Statement> &steps, const QString &problem) const
{
    if (!isRemote())
        return m_session.database().transaction([&] {
            for (const Statement &step : steps)
                m_session.database().run(step.sql, step.values);
        });
    ask(
        [=](TRemoteUniDac &database) {
            // The commit is reached only when each command has succeeded. The first that fails
            // returns false, and ask then fetches the error. Each step gets a parcel of its own,
            // which takes the place of the one before.
            database.BeginMergeTasks();
            for (const Statement &step : steps) {
                database.ParamParcel = parcelOf(step);
                if (!database.ExecuteCommand(step.sql))
                    return false;
            }
            database.CommitMergeTasks();
            return true;
        },
        problem);
}

void NodeDatabase::replace(
    const QString &table, const QStringList &columns, const QList<QVariantList> &rows, const QString &problem) const
{
    if (!isRemote()) {
        Database &database = m_session.database();
        // Deleting and copying share a transaction, so a failed copy leaves the old rows of this
        // workstation in place.
        return database.transaction([&] {
            database.run(u"delete from %1 where clientid = :clientid"_s.arg(table), m_session.context());
            database.copyIn(table, columns, rows);
        });
    }
    QList<ParcelTable::Column> texts;
    for (const QString &column : columns)
        texts += { column, ftWideString };
    ParcelTable all(texts);
    for (const QVariantList &row : rows)
        all.append(row);
    // The condition is put together here, before the question starts, so that the background work
    // doesn't touch the session.
    ask([=, own = u"clientid = '%1'"_s.arg(m_session.clientId())](
            TRemoteUniDac &database) { return database.WriteDataset(all, table, own); },
        problem);
}
