#include "exchange/nodes/DbAccessor.h"

#include "exchange/parcel/Errors.h"

#include <QScopeGuard>

using namespace Qt::StringLiterals;

// --- the road of each task ---

static bool isBlank(const QString &text) { return trimmedName(text).isEmpty(); }

bool TDBAccessor::fail(int code, const QString &text)
{
    m_fault.set(u"0%1"_s.arg(code), text);
    return false;
}

bool TDBAccessor::refuse(const Task &task, int code, const QString &text)
{
    fail(code, text);
    if (m_merging && !(task.traits & Silent))
        throw MergeError(text);
    return false;
}

bool TDBAccessor::isReady(const Task &task) const
{
    const bool ofSession = task.traits & OfSession;
    return (ofSession ? m_inPageQuery : !isBlank(TargetDatabaseId)) && !isBlank(TargetNodeId) && UserConnection
        && UserConnection->Connected;
}

TaskGoods TDBAccessor::packed(const QString &name, const QByteArray &plain) const
{
    const auto bytes = UserConnection ? CompressStream(UserConnection->CompressMode, plain) : std::nullopt;
    return { name, bytes ? QVariant(*bytes) : QVariant() };
}

bool TDBAccessor::unpack(const QByteArray &packed, ParcelTable &rows) const
{
    const QString mode = UserConnection ? UserConnection->CompressMode() : QString();
    const auto plain = DecompressStream(mode, packed);
    const auto read = plain ? ParcelTable::fromBytes(*plain) : std::nullopt;
    if (read)
        rows = *read;
    return read.has_value();
}

// What couldn't be packed has no value.
static QString unpackable(const QList<TaskGoods> &goods)
{
    static const QMap<QString, QString> words{ { u"Parameters"_s, u"parameters"_s },
        { u"Dataset"_s, u"source dataset"_s }, { u"RecordData"_s, u"record data"_s },
        { u"DeltaData"_s, u"delta data"_s }, { u"ModifiedData"_s, u"delta data"_s } };
    for (const TaskGoods &each : goods)
        if (!each.value.isValid())
            return words[each.name];
    return {};
}

bool TDBAccessor::run(const Task &task, const Inputs &inputs, const Reader &read, bool ready)
{
    if (!ready || !isReady(task))
        return refuse(task, task.notReady, u"System not ready to commit task."_s);
    if (const QString thing = unpackable(inputs); !thing.isEmpty())
        return refuse(task, task.notPacked, u"Zip %1 failed."_s.arg(thing));
    TParcel request;
    try {
        UserConnection->PutAuthInfo(request, TargetNodeId);
        put(request, { { u"TaskId"_s, task.id } });
        if (!(task.traits & OfSession))
            put(request, { { u"DatabaseId"_s, TargetDatabaseId(), TaskGoods::Secret } });
        put(request, inputs);
    } catch (const ParcelError &) {
        if (m_merging && !(task.traits & Silent))
            throw MergeError(
                task.traits & Creates ? u"Create request parcel failed."_s : u"Generate request parcel failed."_s);
        return false;
    }
    if (m_merging && task.traits & Mergeable) {
        if (m_tasks.size() == MostInParcel)
            throw MergeError(u"Task count out of goods limit(128)."_s);
        m_tasks.append(request);
        if (task.traits & UsesParameters)
            ParamParcel.Clear();
        return true;
    }
    const bool done = finish(task, request, read);
    if (const auto &tell = done ? OnCommandSuccess : OnCommandFail; task.traits & Tells && tell)
        tell();
    if (!done && m_merging && !(task.traits & Silent))
        throw MergeError(m_fault.text());
    return done;
}

CommitResult TDBAccessor::commit(const Task &task, const TParcel &request)
{
    if (task.traits & OfSession && EnableLoadBalance)
        return RemoteExecute(*UserConnection, TargetNodeId, request, TaskTimeout);
    return CommitTask(*UserConnection, TargetNodeId, request, TaskTimeout, task.traits & Redirect && EnableLoadBalance);
}

bool TDBAccessor::finish(const Task &task, const TParcel &request, const Reader &read)
{
    const CommitResult result = commit(task, request);
    if (!result)
        return fail(task.commitFailed, u"Communication error on commit task."_s);
    TParcel reply;
    reply.SetEncryptKey(request.EncryptKey());
    if (!reply.LoadFromStream(result.reply) || reply.isEmpty())
        return fail(task.invalidReply, u"The response message is invalid."_s);
    if (!reply.GetBooleanGoods(u"ProcessResult")) {
        m_fault.set(secretText(reply, u"ErrorCode"), secretText(reply, u"ErrorText"));
        return false;
    }
    return !read || read(reply);
}

// Adds the values of the :names. They are used up, whatever becomes of the task.
bool TDBAccessor::runSql(const Task &task, const QString &sql, const Inputs &inputs, const Reader &read)
{
    if (!isReady(task))
        return run(task, inputs);
    const auto usedUp = qScopeGuard([this] { ParamParcel.Clear(); });
    const bool told = sql.contains(u':') && !ParamParcel.isEmpty();
    return run(task, told ? inputs + Inputs{ packed(u"Parameters"_s, ParamParcel.SaveToStream()) } : inputs, read);
}

// --- statements ---

bool TDBAccessor::ExecuteSql(const QString &sql, bool hasResult, QString &value)
{
    if (m_merging)
        value.clear();
    return runSql({ 54, 205405, 205407, 205408, Redirect | Mergeable | Tells, 205406 }, sql,
        Inputs{ { u"SQLCommand"_s, sql }, { u"HasResult"_s, hasResult } } + common(), [&](const TParcel &reply) {
            value = reply.GetStringGoods(u"ReturnValue");
            return true;
        });
}

bool TDBAccessor::ExecuteCommand(const QString &sql, int &recordsAffected)
{
    return runSql({ 107, 210705, 210707, 210708, Redirect | Mergeable | Tells, 210709 }, sql,
        Inputs{ { u"SQLCommand"_s, sql } } + common(), [&](const TParcel &reply) {
            recordsAffected = reply.GetIntegerGoods(u"RecordsAffected");
            return true;
        });
}

bool TDBAccessor::ExecuteCommand(const QString &sql)
{
    int recordsAffected;
    return ExecuteCommand(sql, recordsAffected);
}

bool TDBAccessor::ExecuteBatchSql(const QStringList &statements, bool escapingCrLf)
{
    return run({ 55, 205505, 205507, 205508, Redirect | Mergeable | Tells | UsesParameters },
        { { u"BatchSQLCommand"_s, linesOf(statements) }, timeout(), isolation(), { u"AutoEscaping"_s, escapingCrLf } });
}

bool TDBAccessor::ReadSimpleResult(const QString &sql, QString &value)
{
    value.clear();
    return runSql({ 108, 210804, 210805, 210806, Redirect, 210804 }, sql,
        { { u"SqlCommand"_s, sql }, bcd(), isolation() }, [&](const TParcel &reply) {
            value = reply.GetStringGoods(u"ReturnValue");
            return true;
        });
}

bool TDBAccessor::CheckValueExists(const QStringList &statements, bool &exists)
{
    return run({ 156, 215605, 215607, 215608, Redirect | Tells | Silent },
        { { u"SQLCommandList"_s, linesOf(statements) }, timeout() }, [&](const TParcel &reply) {
            exists = reply.GetBooleanGoods(u"ValueExists");
            return true;
        });
}

bool TDBAccessor::TableExists(const QString &table, bool &exists)
{
    return run({ 158, 215805, 215807, 215808, Redirect | Tells | Silent }, { { u"TableName"_s, table }, timeout() },
        [&](const TParcel &reply) {
            exists = reply.GetBooleanGoods(u"TableExists");
            return true;
        });
}

// --- procedures and keys ---

bool TDBAccessor::takeParameters(const TParcel &reply, TParcel &parameters)
{
    if (!reply.GoodsExists(u"Parameters"))
        return true;
    const auto plain = DecompressStream(UserConnection->CompressMode, reply.GetBinaryGoods(u"Parameters"));
    return (plain && parameters.LoadFromStream(*plain)) || fail(205611, u"Decompress the return parameters fail."_s);
}

bool TDBAccessor::ExecuteStoredProc(const QString &name, TParcel &parameters)
{
    Inputs inputs{ { u"StoredProcName"_s, name } };
    if (!parameters.isEmpty())
        inputs += packed(u"Parameters"_s, parameters.SaveToStream());
    return run(
        { 56, 205605, 206207, 206208, Redirect | Mergeable | UsesParameters, 205609 }, inputs + common(),
        [&](const TParcel &reply) { return takeParameters(reply, parameters); }, !name.isEmpty());
}

bool TDBAccessor::GenerateId(const QString &table, const QString &keyField, const QString &filterCondition,
    const QString &fieldMask, const QString &constList, QString &newId)
{
    const Task task{ 66, 206604, 206605, 206606, Silent };
    if (isReady(task) && (isBlank(table) || isBlank(keyField) || isBlank(fieldMask)))
        return fail(206601, u"Invalid parameters."_s);
    return run(task,
        { { u"TableName"_s, table }, { u"KeyFieldName"_s, keyField }, { u"FilterCondition"_s, filterCondition },
            { u"FieldMask"_s, fieldMask, TaskGoods::Secret }, { u"ConstList"_s, constList, TaskGoods::Secret }, bcd() },
        [&](const TParcel &reply) {
            newId = secretText(reply, u"NewKeyFieldId");
            return true;
        });
}

bool TDBAccessor::FreeUnusedId(
    const QString &table, const QString &keyField, const QString &filterCondition, const QString &idToFree)
{
    const Task task{ 67, 206704, 206705, 206706, Silent };
    if (isReady(task) && (isBlank(table) || isBlank(keyField) || isBlank(idToFree)))
        return fail(206701, u"Invalid parameters."_s);
    return run(task,
        { { u"TableName"_s, table }, { u"KeyFieldName"_s, keyField }, { u"FilterCondition"_s, filterCondition },
            { u"IdToFree"_s, idToFree, TaskGoods::Secret } });
}
