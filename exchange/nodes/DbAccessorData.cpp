#include "exchange/nodes/DbAccessor.h"

#include "exchange/parcel/Errors.h"

using namespace Qt::StringLiterals;

static TaskGoods adoFormat(bool is) { return { u"IsAdoFormat"_s, is }; }

static TaskGoods unicode() { return { u"IsUnicode"_s, true }; }

// --- reading ---

bool TDBAccessor::ReadDataset(const QString &sql, ParcelTable &rows, bool useAdoStream)
{
    return runSql({ 61, 206104, 206105, 206106, Redirect, 206104 }, sql,
        { { u"SqlCommand"_s, sql }, bcd(), adoFormat(useAdoStream), unicode(), isolation() },
        [&](const TParcel &reply) {
            const QByteArray packed = reply.GetBinaryGoods(u"Dataset");
            if (unpack(packed, rows))
                return true;
            return useAdoStream
                ? fail(206108, u"Convert ADO dataset to Cds fails.Stream1Length=%1"_s.arg(packed.size()))
                : fail(206107, u"Decompress the return dataset fail."_s);
        });
}

bool TDBAccessor::ReadTableHead(const QString &table, ParcelTable &head)
{
    return run(
        { 65, 206504, 206505, 206506, Redirect },
        { { u"TableName"_s, table }, bcd(), adoFormat(true), unicode(), isolation() },
        [&](const TParcel &reply) {
            return unpack(reply.GetBinaryGoods(u"TableHead"), head)
                || fail(206507, u"Decompress the return data fail."_s);
        },
        !trimmedName(table).isEmpty());
}

// Kept as they came until somebody asks for them.
static QList<QByteArray> resultsIn(const TParcel &reply, const QString &name, int first, int count)
{
    QList<QByteArray> results;
    for (int i = 0; i < count; ++i)
        results += reply.GetBinaryGoods(name + QString::number(first + i));
    return results;
}

static bool isCount(int count) { return count >= 0 && count <= MostInParcel; }

bool TDBAccessor::ReadMultipleDatasets(const QStringList &statements)
{
    const Task task{ 124, 212405, 212407, 212408, Redirect | Creates };
    if (isReady(task) && !statements.isEmpty())
        m_results.clear();
    return run(
        task, { bcd(), adoFormat(true), unicode(), { u"SqlCommandList"_s, linesOf(statements) }, isolation() },
        [&](const TParcel &reply) {
            const int count = reply.GetIntegerGoods(u"DatasetCount");
            if (!isCount(count))
                return fail(212412, u"Decompress the return dataset fail."_s);
            m_results = resultsIn(reply, u"Dataset_"_s, 1, count);
            return true;
        },
        !statements.isEmpty());
}

bool TDBAccessor::ReadStoredProcDataset(const QString &name, TParcel &parameters, int &datasetCount)
{
    const Task task{ 56, 205605, 206207, 206208, Redirect, 205609 };
    if (isReady(task) && !name.isEmpty())
        m_procResults.clear();
    return run(
        task,
        { { u"StoredProcName"_s, name }, packed(u"Parameters"_s, parameters.SaveToStream()),
            { u"_HasResultDataset"_s, true }, bcd(), timeout(), adoFormat(true), unicode(), isolation() },
        [&](const TParcel &reply) {
            if (!takeParameters(reply, parameters))
                return false;
            datasetCount = reply.GetIntegerGoods(u"DatasetCount");
            if (!isCount(datasetCount))
                return fail(205612, u"Decompress the return dataset fail."_s);
            m_procResults = resultsIn(reply, u"ResultDataset_"_s, 0, datasetCount);
            return true;
        },
        !name.isEmpty());
}

// --- writing ---

static QList<TaskGoods> unlessBlank(const QString &name, const QString &value)
{
    return trimmedName(value).isEmpty() ? QList<TaskGoods>() : QList<TaskGoods>{ { name, value } };
}

bool TDBAccessor::WriteDataset(const ParcelTable &rows, const QString &table, const QString &condition)
{
    return run({ 62, 206205, 206207, 206208, Redirect | Mergeable, 206209 },
        Inputs{ { u"TableName"_s, table }, packed(u"Dataset"_s, rows.bytes()) } + unlessBlank(u"Condition"_s, condition)
            + Inputs{ bcd(), adoFormat(false), isolation() },
        {}, !rows.columns().isEmpty());
}

bool TDBAccessor::UpdateDataset(
    const ParcelTable &rows, const QString &table, const QString &keyFields, const QString &filterCondition)
{
    return run({ 145, 214505, 214507, 214508, Redirect | Mergeable, 214509 },
        Inputs{ { u"TableName"_s, table }, packed(u"Dataset"_s, rows.bytes()) }
            + unlessBlank(u"Condition"_s, filterCondition)
            + Inputs{ { u"KeyFieldList"_s, keyFields }, bcd(), adoFormat(false), isolation() },
        {}, !rows.columns().isEmpty() && !table.isEmpty() && !keyFields.isEmpty());
}

static QList<TaskGoods> oldMethod(bool isTable)
{
    return isTable ? QList<TaskGoods>{ { u"OldMethodFlag"_s, true } } : QList<TaskGoods>();
}

bool TDBAccessor::append(
    const QString &table, const TaskGoods &record, bool isTable, bool ready, const QString &readAfterAppend)
{
    const Task task{ 63, 206305, 206307, 206308, Redirect | Mergeable, 206309 };
    Inputs inputs = Inputs{ { u"TableName"_s, table }, record } + oldMethod(isTable) + Inputs{ bcd(), isolation() };
    if (!readAfterAppend.isEmpty())
        inputs += { u"ReadAfterAppend"_s, readAfterAppend };
    if (ready && isReady(task))
        m_afterAppendValue.clear();
    return run(
        task, inputs,
        [&](const TParcel &reply) {
            m_autoIncFieldValue = reply.GetIntegerGoods(u"AutoIncFieldValue");
            m_afterAppendValue = reply.GetStringGoods(u"AfterAppendValue");
            return true;
        },
        ready);
}

bool TDBAccessor::AppendRecord(const QString &table, const TParcel &record, const QString &readAfterAppend)
{
    return append(table, packed(u"RecordData"_s, record.SaveToStream()), false, !record.isEmpty(), readAfterAppend);
}

bool TDBAccessor::AppendRecord(const QString &table, const ParcelTable &record, const QString &readAfterAppend)
{
    return append(table, packed(u"RecordData"_s, record.bytes()), true, record.count() == 1, readAfterAppend);
}

bool TDBAccessor::update(const QString &table, const QString &filterCondition, const TaskGoods &record, bool isTable,
    bool ready, const Inputs &more)
{
    return run({ 64, 206405, 206407, 206408, Redirect | Mergeable, 206409 },
        Inputs{ { u"TableName"_s, table }, { u"FilterCondition"_s, filterCondition }, record } + oldMethod(isTable)
            + Inputs{ bcd(), isolation() } + more,
        {}, ready);
}

bool TDBAccessor::UpdateRecord(const QString &table, const QString &filterCondition, const TParcel &record)
{
    return update(table, filterCondition, packed(u"RecordData"_s, record.SaveToStream()), false, !record.isEmpty());
}

bool TDBAccessor::UpdateRecord(
    const QString &table, const QString &filterCondition, const ParcelTable &record, bool ignoreNull)
{
    return update(table, filterCondition, packed(u"RecordData"_s, record.bytes()), true, record.count() == 1,
        { { u"IgnoreNull"_s, ignoreNull } });
}

bool TDBAccessor::commitDelta(
    const QString &table, const QString &keyFields, ClientDataset &rows, bool updateNull, bool matchStrictly)
{
    const Task task{ 68, 206806, 206808, 206809, Redirect | Mergeable | Creates, 206810 };
    if (isReady(task) && rows.ChangeCount() == 0)
        return true;
    Inputs inputs{ { u"TableName"_s, table }, { u"KeyFieldList"_s, keyFields },
        packed(u"DeltaData"_s, rows.Delta().bytes()) };
    if (const ParcelTable modified = rows.ModifiedRows(); updateNull && !modified.isEmpty())
        inputs += packed(u"ModifiedData"_s, modified.bytes());
    return run(
        task, inputs + Inputs{ bcd(), { u"MatchStrictly"_s, matchStrictly }, isolation() }, [&](const TParcel &) {
            rows.MergeChangeLog();
            return true;
        });
}

bool TDBAccessor::CommitCdsDelta(const QString &table, const QString &keyFields, ClientDataset &rows, bool updateNull)
{
    return commitDelta(table, keyFields, rows, updateNull, false);
}

bool TDBAccessor::CommitStrictDelta(
    const QString &table, const QString &keyFields, ClientDataset &rows, bool updateNull)
{
    return commitDelta(table, keyFields, rows, updateNull, true);
}

bool TDBAccessor::CommitCdsDelta(const QString &sql, ClientDataset &rows)
{
    const Task task{ 157, 215706, 215708, 215709, Redirect | Mergeable | Creates };
    if (isReady(task) && rows.ChangeCount() == 0)
        return true;
    return run(
        task, { { u"SQLCommand"_s, sql }, { u"DeltaData"_s, rows.Delta() }, bcd(), isolation() }, [&](const TParcel &) {
            rows.MergeChangeLog();
            return true;
        });
}

bool TDBAccessor::AddWriteDataset(const QString &table, const QString &clearSql, const ParcelTable &rows)
{
    const TaskGoods body = packed(u"DatasetBody"_s, rows.bytes());
    if (!body.value.isValid())
        return false;
    m_writes.append(TParcel{ { u"TableName"_s, table }, { u"ClearSQL"_s, clearSql }, { body.name, body.value } });
    return true;
}

bool TDBAccessor::WriteMultipleDatasets()
{
    Inputs inputs{ bcd(), { u"DatasetCount"_s, int(m_writes.size()) }, isolation() };
    for (qsizetype i = 0; i < m_writes.size(); ++i)
        inputs += { u"DatasetParcel_%1"_s.arg(i), m_writes[i] };
    return run(
        { 125, 212405, 212507, 212508, Redirect | Mergeable | Creates }, inputs,
        [this](const TParcel &) {
            m_fault.take();
            ClearWriteDatasets();
            return true;
        },
        !m_writes.isEmpty());
}

// --- large values ---

static QList<TaskGoods> located(const QString &table, const QString &field, const QString &locateCondition)
{
    return { { u"TableName"_s, table }, { u"BlobFieldName"_s, field }, { u"LocateCondition"_s, locateCondition } };
}

bool TDBAccessor::FileToBlobField(
    const QString &fileName, const QString &table, const QString &field, const QString &locateCondition)
{
    return run({ 57, 205705, 205707, 205708, Mergeable },
        located(table, field, locateCondition) + Inputs{ { u"DataFilename"_s, fileName }, isolation() });
}

bool TDBAccessor::BlobFieldToFile(
    const QString &table, const QString &field, const QString &locateCondition, const QString &fileName)
{
    return run({ 58, 205803, 205805, 205806, 0 },
        located(table, field, locateCondition) + Inputs{ { u"DataFilename"_s, fileName }, isolation() });
}

bool TDBAccessor::SaveToFile(const QString &sql, const QString &fileName, int dataFormat)
{
    return runSql({ 59, 205903, 205905, 205906, 0, 205903 }, sql,
        { { u"SqlCommand"_s, sql }, { u"DataFilename"_s, fileName }, { u"DataFormat"_s, dataFormat }, isolation() });
}

bool TDBAccessor::LoadFromFile(const QString &fileName, const QString &table)
{
    return run({ 60, 206005, 206007, 206008, Mergeable },
        { { u"TableName"_s, table }, { u"DataFilename"_s, fileName }, bcd(), isolation() });
}

bool TDBAccessor::ClearBlobField(const QString &table, const QString &field, const QString &locateCondition)
{
    return run({ 81, 208105, 208107, 208108, Redirect | Mergeable },
        located(table, field, locateCondition) + Inputs{ isolation() });
}

bool TDBAccessor::BlobFieldToStream(
    const QString &table, const QString &field, const QString &locateCondition, QByteArray &content)
{
    content.clear();
    return run({ 105, 210503, 210505, 210506, Redirect | Creates },
        located(table, field, locateCondition) + Inputs{ isolation() }, [&](const TParcel &reply) {
            content = reply.GetBinaryGoods(u"StreamData");
            return true;
        });
}

bool TDBAccessor::StreamToBlobField(
    const QByteArray &content, const QString &table, const QString &field, const QString &locateCondition)
{
    return run({ 106, 210605, 210607, 210608, Redirect | Mergeable | Creates },
        located(table, field, locateCondition) + Inputs{ { u"StreamData"_s, content }, isolation() });
}

bool TDBAccessor::GetBlobFieldMd5(
    const QString &table, const QString &field, const QString &locateCondition, QString &md5)
{
    return run({ 131, 213103, 213105, 213106, Redirect | Creates },
        located(table, field, locateCondition) + Inputs{ isolation() }, [&](const TParcel &reply) {
            md5 = fromCodePage(reply.GetAnsiStringGoods(u"BlobMd5"));
            return true;
        });
}

bool TDBAccessor::GetBlobFieldSha1(
    const QString &table, const QString &field, const QString &locateCondition, QString &sha1)
{
    return run({ 132, 213203, 213205, 213206, Redirect | Creates },
        located(table, field, locateCondition) + Inputs{ isolation() }, [&](const TParcel &reply) {
            sha1 = fromCodePage(reply.GetAnsiStringGoods(u"BlobSha1"));
            return true;
        });
}
