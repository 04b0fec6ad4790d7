#include "exchange/nodes/RemoteUniDac.h"

#include "exchange/parcel/Errors.h"

using namespace Qt::StringLiterals;

static const QString NotReady = u"System not ready to execute task."_s;
static const QString NoInput = u"Create input parcel fails."_s;

bool TRemoteUniDac::fail(const QString &text)
{
    m_lastError = text;
    return false;
}

void TRemoteUniDac::GetLastError(QString &code, QString &text)
{
    code = u"255"_s;
    text = m_lastError;
}

// --- the road of each operation ---

bool TRemoteUniDac::isReady(bool withDatabase) const
{
    return UserConn && UserConn->Connected && !(withDatabase && TargetDatabaseId().isEmpty());
}

bool TRemoteUniDac::call(Frame frame, const TParcel &input, TParcel &output)
{
    return call(frame, u"RemoteUniDac"_s, DllPassword, input, output);
}

bool TRemoteUniDac::BinaryRPC(const QString &pluginId, const QString &password, const TParcel &input, TParcel &output)
{
    return call(Binary, pluginId, password, input, output);
}

bool TRemoteUniDac::BalanceBinaryRPC(
    const QString &pluginId, const QString &password, const TParcel &input, TParcel &output)
{
    return call(BalanceBinary, pluginId, password, input, output);
}

bool TRemoteUniDac::call(
    Frame frame, const QString &pluginId, const QString &password, const TParcel &input, TParcel &output)
{
    const bool balanced = frame == BalanceBinary;
    const PluginResult result = callPlugin({ .connection = UserConn,
                                               .targetNodeId = TargetNodeId,
                                               .pluginId = pluginId,
                                               .password = password,
                                               .timeout = TaskTimeout,
                                               .allowRedirect = balanced && EnableLoadBalance },
        input, output);
    m_isAnswered = result.outcome != PluginResult::NotSent && result.outcome != PluginResult::NoReply;
    switch (result.outcome) {
    case PluginResult::Done:
        return true;
    case PluginResult::DoneWithoutOutput:
        return !balanced;
    case PluginResult::NotReady:
        return fail(NotReady);
    case PluginResult::NotPacked:
        return fail(result.detail);
    case PluginResult::NotSent:
        return fail(balanced ? u"Fails on calling remoteexecute function: "_s + result.detail
                             : u"Fails on calling remoteexecute function."_s);
    case PluginResult::NoReply:
        return fail(balanced ? u"No valid response data received."_s : u"No response data found."_s);
    case PluginResult::Refused:
        return fail(balanced ? u"Fails on remote processing calling: "_s + result.detail
                             : u"Fails on remote processing calling."_s);
    case PluginResult::BadOutput:
        break;
    }
    return fail(u"Load return stream to parcel failed."_s);
}

bool TRemoteUniDac::run(const Operation &operation, const Inputs &inputs, const Reader &read)
{
    if (!isReady(!(operation.traits & OfNode)))
        return fail(NotReady);
    TParcel input;
    try {
        put(input, operation.before + Inputs{ { u"TaskId"_s, operation.id } } + inputs);
    } catch (const ParcelError &) {
        return fail(NoInput);
    }
    if (operation.traits & Mergeable && m_merging) {
        m_tasks.append(input);
        return true;
    }
    TParcel output;
    if (!call(operation.frame, input, output)) {
        if (operation.traits & Reading && m_lastError.isEmpty())
            fail(u"BalanceBinaryRPC fails with unknown error."_s);
        return false;
    }
    if (!output.GetBooleanGoods(u"Successful")) {
        const QString error = output.GetStringGoods(u"RemoteError");
        return fail(operation.traits & Reading
                ? u"RemoteError: %1, Goodscount=%2"_s.arg(error, QString::number(output.GoodsCount()))
                : error);
    }
    return !read || read(output);
}

TaskGoods TRemoteUniDac::databaseId() const { return { u"DatabaseId"_s, TargetDatabaseId() }; }

TaskGoods TRemoteUniDac::timeout() const { return { u"TaskTimeout"_s, int(TaskTimeout) }; }

TRemoteUniDac::Inputs TRemoteUniDac::decimals() const
{
    return { { u"EnableBCD"_s, EnableBCD }, { u"EnableFMTBCD"_s, EnableFMTBCD } };
}

TRemoteUniDac::Inputs TRemoteUniDac::parameters(const QString &sql) const
{
    return sql.contains(u':') && !ParamParcel.isEmpty() ? Inputs{ { u"Parameters"_s, ParamParcel } } : Inputs();
}

TaskGoods TRemoteUniDac::unicode() { return { u"IsUnicode"_s, true }; }

// --- reading ---

bool TRemoteUniDac::ReadDataset(const QString &sql, ParcelTable &rows)
{
    return run({ 7, BalanceBinary, Reading },
        Inputs{ databaseId(), { u"Sql"_s, sql }, timeout() } + decimals() + Inputs{ unicode() } + parameters(sql),
        [&](const TParcel &output) {
            return output.GetCDSGoods(u"Dataset", rows) || fail(u"Read result dataset fails."_s);
        });
}

bool TRemoteUniDac::ReadSimpleResult(const QString &sql, QString &value)
{
    return run({ 8, BalanceBinary, Reading },
        Inputs{ databaseId(), { u"Sql"_s, sql }, timeout() } + decimals() + Inputs{ unicode() } + parameters(sql),
        [&](const TParcel &output) {
            value = output.GetStringGoods(u"ReturnValue");
            return true;
        });
}

bool TRemoteUniDac::ReadTableHead(const QString &table, ParcelTable &head)
{
    return run({ 9, BalanceBinary, Reading },
        Inputs{ databaseId(), { u"TableName"_s, table }, timeout() } + decimals() + Inputs{ unicode() },
        [&](const TParcel &output) { return output.GetCDSGoods(u"TableHead", head); });
}

bool TRemoteUniDac::CheckValueExists(const QStringList &statements, bool &exists)
{
    return run({ 34, BalanceBinary }, { databaseId(), { u"SQLCommandList"_s, linesOf(statements) }, timeout() },
        [&](const TParcel &output) {
            exists = output.GetBooleanGoods(u"ValueExists");
            return true;
        });
}

bool TRemoteUniDac::TableExists(const QString &table, bool &exists)
{
    return run({ 35, BalanceBinary }, { databaseId(), { u"TableName"_s, table } }, [&](const TParcel &output) {
        exists = output.GetBooleanGoods(u"TableExists");
        return true;
    });
}

// --- running ---

bool TRemoteUniDac::ExecuteCommand(const QString &sql, int &recordsAffected)
{
    return run({ 14, BalanceBinary, Mergeable }, Inputs{ databaseId(), timeout(), { u"Sql"_s, sql } } + parameters(sql),
        [&](const TParcel &output) {
            recordsAffected = output.GetIntegerGoods(u"RecordsAffected");
            return true;
        });
}

bool TRemoteUniDac::ExecuteCommand(const QString &sql)
{
    int recordsAffected;
    return ExecuteCommand(sql, recordsAffected);
}

bool TRemoteUniDac::ExecuteBatchSql(const QStringList &statements, bool autoEscaping)
{
    return run({ 15, BalanceBinary, Mergeable },
        { databaseId(), timeout(), { u"BatchSQL"_s, linesOf(statements) }, { u"AutoEscaping"_s, autoEscaping } });
}

bool TRemoteUniDac::ExecuteSql(const QString &sql, bool hasResult, QString &value)
{
    if (hasResult)
        return ReadSimpleResult(sql, value);
    int recordsAffected = 0;
    const bool done = ExecuteCommand(sql, recordsAffected);
    value = QString::number(recordsAffected);
    return done;
}

bool TRemoteUniDac::takeParameters(const TParcel &output, TParcel &parameters)
{
    return !output.GoodsExists(u"Parameters") || output.GetParcelGoods(u"Parameters", parameters)
        || fail(u"Get the return parameters failed."_s);
}

bool TRemoteUniDac::callProcedure(const QString &name, TParcel &parameters, bool hasResults, const Reader &read)
{
    return run({ 16, BalanceBinary, hasResults ? 0 : Mergeable },
        Inputs{ databaseId(), timeout() } + decimals()
            + Inputs{ { u"StoredProcName"_s, name }, { u"_HasResultDataset"_s, hasResults },
                { u"Parameters"_s, parameters } },
        [&](const TParcel &output) { return (!read || read(output)) && takeParameters(output, parameters); });
}

bool TRemoteUniDac::ExecuteStoredProc(const QString &name, TParcel &parameters)
{
    return callProcedure(name, parameters, false, {});
}

// --- writing ---

bool TRemoteUniDac::WriteDataset(const ParcelTable &rows, const QString &table, const QString &removeCondition)
{
    return run({ 28, Binary, Mergeable },
        Inputs{ databaseId(), { u"TableName"_s, table }, { u"RemoveCondition"_s, removeCondition }, timeout() }
            + decimals() + Inputs{ { u"Dataset"_s, rows } });
}

bool TRemoteUniDac::UpdateDataset(
    const ParcelTable &rows, const QString &table, const QString &filterCondition, const QString &keyFields)
{
    return run({ 29, BalanceBinary, Mergeable },
        Inputs{ databaseId(), { u"TableName"_s, table }, { u"KeyFieldList"_s, keyFields },
            { u"FilterCondition"_s, filterCondition }, timeout() }
            + decimals() + Inputs{ { u"Dataset"_s, rows } });
}

bool TRemoteUniDac::CommitSqlDelta(const QString &sql, ClientDataset &rows)
{
    return run({ 30, BalanceBinary, Mergeable },
        Inputs{ databaseId(), { u"SqlCommand"_s, sql }, timeout() } + decimals()
            + Inputs{ { u"DeltaData"_s, rows.Delta() } } + parameters(sql),
        [&](const TParcel &) {
            rows.MergeChangeLog();
            return true;
        });
}

bool TRemoteUniDac::CommitCdsDelta(const QString &table, const QString &keyFields, ClientDataset &rows)
{
    return run({ 36, BalanceBinary, Mergeable },
        Inputs{ databaseId(), { u"TableName"_s, table }, { u"KeyFieldList"_s, keyFields },
            { u"CommandTimeout"_s, int(TaskTimeout) } }
            + decimals() + Inputs{ { u"MatchStrictly"_s, false }, { u"DeltaData"_s, rows.Delta() } });
}

bool TRemoteUniDac::append(const QString &table, bool isTable, const QVariant &record, const QString &readAfterAppend)
{
    m_afterAppendValue.clear();
    Inputs inputs = Inputs{ databaseId(), { u"TableName"_s, table }, { u"IsCdsFormat"_s, isTable }, timeout() }
        + decimals() + Inputs{ { u"RecordData"_s, record } };
    if (!readAfterAppend.isEmpty())
        inputs += { u"ReadAfterAppend"_s, readAfterAppend };
    return run({ 26, BalanceBinary, Mergeable }, inputs, [&](const TParcel &output) {
        const bool told = output.GoodsExists(u"AutoIncFieldValue");
        m_autoIncFieldValue = told ? output.GetInt64Goods(u"AutoIncFieldValue") : -1;
        m_afterAppendValue = output.GetStringGoods(u"AfterAppendValue");
        return true;
    });
}

bool TRemoteUniDac::AppendRecord(const QString &table, const TParcel &record, const QString &readAfterAppend)
{
    return append(table, false, record, readAfterAppend);
}

bool TRemoteUniDac::AppendRecord(const QString &table, const ParcelTable &record, const QString &readAfterAppend)
{
    return append(table, true, record, readAfterAppend);
}

bool TRemoteUniDac::update(
    const QString &table, const QString &filterCondition, bool isTable, const QVariant &record, const Inputs &more)
{
    return run({ 27, BalanceBinary, Mergeable },
        Inputs{ databaseId(), { u"TableName"_s, table }, { u"FilterCondition"_s, filterCondition },
            { u"IsCdsFormat"_s, isTable }, timeout() }
            + decimals() + Inputs{ { u"RecordData"_s, record } } + more);
}

bool TRemoteUniDac::UpdateRecord(const QString &table, const QString &filterCondition, const TParcel &record)
{
    return update(table, filterCondition, false, record, {});
}

bool TRemoteUniDac::UpdateRecord(
    const QString &table, const QString &filterCondition, const ParcelTable &record, bool ignoreNull)
{
    return update(table, filterCondition, true, record, { { u"IgnoreNull"_s, ignoreNull } });
}

bool TRemoteUniDac::ClearField(const QString &table, const QString &field, const QString &locateCondition)
{
    return run({ 23, BalanceBinary, Mergeable },
        { databaseId(), { u"TableName"_s, table }, { u"FieldName"_s, field }, { u"LocateCondition"_s, locateCondition },
            timeout() });
}

bool TRemoteUniDac::GenerateId(const QString &table, const QString &keyField, QString &newId, const QString &constList,
    const QString &fieldMask, const QString &filterCondition)
{
    return run({ 32, Binary },
        Inputs{ databaseId(), { u"TableName"_s, table }, { u"KeyFieldName"_s, keyField },
            { u"FilterCondition"_s, filterCondition }, { u"FieldMask"_s, fieldMask }, { u"ConstList"_s, constList },
            timeout() }
            + decimals(),
        [&](const TParcel &output) {
            newId = output.GetStringGoods(u"NewKeyFieldId");
            return true;
        });
}

bool TRemoteUniDac::FreeUnusedId(
    const QString &table, const QString &keyField, const QString &idToFree, const QString &filterCondition)
{
    return run({ 33, Binary },
        { databaseId(), { u"TableName"_s, table }, { u"KeyFieldName"_s, keyField },
            { u"FilterCondition"_s, filterCondition }, { u"IdToFree"_s, idToFree } });
}

// --- large values ---

TRemoteUniDac::Inputs TRemoteUniDac::located(
    const QString &table, const QString &field, const QString &locateCondition) const
{
    return { databaseId(), { u"TableName"_s, table }, { u"BlobFieldName"_s, field },
        { u"LocateCondition"_s, locateCondition } };
}

bool TRemoteUniDac::BlobFieldToStream(
    const QString &table, const QString &field, QByteArray &content, const QString &locateCondition)
{
    return run({ 17, BalanceBinary }, located(table, field, locateCondition) + Inputs{ timeout() },
        [&](const TParcel &output) {
            content = output.GetBinaryGoods(u"StreamData");
            return true;
        });
}

bool TRemoteUniDac::StreamToBlobField(
    const QByteArray &content, const QString &table, const QString &locateCondition, const QString &field)
{
    return run({ 21, BalanceBinary, Mergeable },
        located(table, field, locateCondition) + Inputs{ { u"StreamData"_s, content }, timeout() });
}

bool TRemoteUniDac::BlobFieldToFile(
    const QString &table, const QString &field, const QString &fileName, const QString &locateCondition)
{
    return run(
        { 18, Binary }, located(table, field, locateCondition) + Inputs{ { u"Filename"_s, fileName }, timeout() });
}

bool TRemoteUniDac::FileToBlobField(
    const QString &fileName, const QString &table, const QString &locateCondition, const QString &field)
{
    return run({ 22, Binary, Mergeable },
        located(table, field, locateCondition) + Inputs{ { u"FileName"_s, fileName }, timeout() });
}

bool TRemoteUniDac::GetBlobFieldMd5(
    const QString &table, const QString &field, QString &digest, const QString &locateCondition)
{
    return run({ 19, BalanceBinary }, located(table, field, locateCondition) + Inputs{ timeout() },
        [&](const TParcel &output) {
            digest = output.GetStringGoods(u"BlobMD5");
            return true;
        });
}

bool TRemoteUniDac::GetBlobFieldSha1(
    const QString &table, const QString &field, QString &digest, const QString &locateCondition)
{
    return run({ 20, BalanceBinary }, located(table, field, locateCondition) + Inputs{ timeout() },
        [&](const TParcel &output) {
            digest = output.GetStringGoods(u"BlobSha1");
            return true;
        });
}

bool TRemoteUniDac::SaveToFile(const QString &sql, const QString &fileName, quint8 dataFormat)
{
    return run({ 24, Binary },
        Inputs{ databaseId(), { u"SqlCommand"_s, sql }, { u"DataFilename"_s, fileName },
            { u"DataFormat"_s, dataFormat, TaskGoods::Byte }, timeout() }
            + decimals() + Inputs{ unicode() } + parameters(sql));
}

bool TRemoteUniDac::LoadFromFile(const QString &fileName, const QString &table)
{
    return run({ 25, Binary, Mergeable },
        Inputs{ databaseId(), { u"TableName"_s, table }, { u"DataFilename"_s, fileName }, timeout() } + decimals());
}
