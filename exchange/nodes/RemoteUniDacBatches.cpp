#include "exchange/nodes/RemoteUniDac.h"

#include "exchange/parcel/Errors.h"
#include "exchange/parcel/Utilities.h"

#include <QScopeGuard>

using namespace Qt::StringLiterals;

// --- the pages stay on the node that opened the query ---

bool TRemoteUniDac::ReadFirstPage(
    const QString &sql, int pageSize, bool &isLast, int &records, qint64 &session, ParcelTable &page)
{
    return run({ 10, Binary },
        Inputs{ databaseId(), { u"Sql"_s, sql }, timeout() } + decimals()
            + Inputs{ { u"PageSize"_s, pageSize }, unicode() } + parameters(sql),
        [&](const TParcel &output) {
            isLast = output.GetBooleanGoods(u"EndOfPage");
            session = output.GetInt64Goods(u"QuerySessionId");
            records = output.GetIntegerGoods(u"AllRecordCount");
            return output.GetCDSGoods(u"PageData", page);
        });
}

bool TRemoteUniDac::ReadNextPage(ParcelTable &page, bool &isLast, qint64 session)
{
    return run({ 11, Binary }, { unicode(), { u"QuerySessionId"_s, session } }, [&](const TParcel &output) {
        isLast = output.GetBooleanGoods(u"EndOfPage");
        return output.GetCDSGoods(u"PageData", page);
    });
}

bool TRemoteUniDac::CloseQuerySession(qint64 session)
{
    return run({ 12, Binary }, { { u"QuerySessionId"_s, session } });
}

bool TRemoteUniDac::readPages(const QString &sql, int pageSize, const std::function<void(const ParcelTable &)> &take)
{
    if (m_readingPages)
        return false;
    m_readingPages = true;
    m_cancelled = false;
    const auto ended = qScopeGuard([this] { m_readingPages = false; });

    bool isLast = false;
    int records = 0;
    qint64 session = 0;
    ParcelTable page;
    if (!ReadFirstPage(sql, pageSize, isLast, records, session, page))
        return false;
    take(page);
    if (isLast)
        return true;

    const int pages = pageCount(records, pageSize);
    const auto tell = [&](int current) {
        if (OnDatasetFetchProgress)
            OnDatasetFetchProgress(pages, current);
    };
    bool done = true;
    for (int i = 1; i <= pages && done; ++i) {
        tell(i);
        done = !m_cancelled && isReady(false) && ReadNextPage(page, isLast, session);
        if (done)
            take(page);
        if (done && isLast) {
            tell(i + 1);
            break;
        }
        SafeDelay(1);
    }
    CloseQuerySession(session);
    return done;
}

bool TRemoteUniDac::ReadLargeDataset(const QString &sql, int pageSize, ParcelTable &rows)
{
    ParcelTable all;
    const bool done = readPages(sql, pageSize, [&](const ParcelTable &page) { appendRows(all, page); });
    rows = all;
    return done;
}

bool TRemoteUniDac::DownloadLargeDataset(const QString &sql, int pageSize)
{
    return readPages(sql, pageSize, [this](const ParcelTable &page) {
        if (OnPageDataArrive)
            OnPageDataArrive(page);
    });
}

void TRemoteUniDac::ReadLargeCancel()
{
    if (m_readingPages)
        m_cancelled = true;
}

// --- several results of one call ---

bool TRemoteUniDac::takeResults(const TParcel &output, int count)
{
    m_results.clear();
    if (count < 0 || count > MostInParcel)
        return fail(u"Get result datasets from parcel failed."_s);
    for (int i = 1; i <= count; ++i)
        m_results.append(output.GetBinaryGoods(u"Dataset_%1"_s.arg(i)));
    return true;
}

bool TRemoteUniDac::ReadMultipleDatasets(const QStringList &statements)
{
    return run({ 13, BalanceBinary },
        Inputs{ databaseId(), timeout() } + decimals() + Inputs{ { u"BatchSQL"_s, linesOf(statements) }, unicode() },
        [&](const TParcel &output) { return takeResults(output, int(statements.size())); });
}

bool TRemoteUniDac::ReadStoredProcDataset(const QString &name, TParcel &parameters, int &datasetCount)
{
    return callProcedure(name, parameters, true, [&](const TParcel &output) {
        datasetCount = output.GetIntegerGoods(u"DatasetCount");
        return takeResults(output, datasetCount);
    });
}

bool TRemoteUniDac::GetResultDataset(int index, ParcelTable &rows) const
{
    const auto result = ParcelTable::fromBytes(m_results.value(index));
    if (result)
        rows = *result;
    return result.has_value();
}

// --- several tables written by one call ---

bool TRemoteUniDac::AddWriteDataset(const QString &table, const QString &clearSql, const ParcelTable &rows)
{
    try {
        m_writes.append(TParcel{ { u"TableName"_s, table }, { u"ClearSQL"_s, clearSql }, { u"DatasetBody"_s, rows } });
        return true;
    } catch (const ParcelError &) {
        return false;
    }
}

bool TRemoteUniDac::WriteMultipleDatasets()
{
    Inputs inputs
        = Inputs{ databaseId(), timeout() } + decimals() + Inputs{ { u"DatasetCount"_s, int(m_writes.size()) } };
    for (qsizetype i = 0; i < m_writes.size(); ++i)
        inputs += { u"DatasetParcel_%1"_s.arg(i), m_writes[i] };
    return run({ 31, BalanceBinary, Mergeable }, inputs);
}

// --- what writes is collected and then done as one ---

void TRemoteUniDac::BeginMergeTasks()
{
    if (trimmedName(TargetNodeId()).isEmpty() || trimmedName(TargetDatabaseId()).isEmpty() || !isReady(false))
        throw MergeError(u"System not ready to merge tasks."_s);
    if (m_merging)
        throw MergeError(u"Unable do it while transaction or merging session active."_s);
    AbortMergeTasks();
    m_merging = true;
}

void TRemoteUniDac::AbortMergeTasks()
{
    m_tasks.clear();
    RetValueList.clear();
    m_merging = false;
}

void TRemoteUniDac::CommitMergeTasks()
{
    const auto refuse = [this](const QString &text) {
        fail(text);
        throw MergeError(text);
    };
    if (!isReady(true))
        refuse(u"System not ready to execute task."_s);
    if (!m_merging)
        refuse(u"No merged tasks exists to commit."_s);
    TParcel input;
    try {
        TParcel batch;
        for (qsizetype i = 0; i < m_tasks.size(); ++i)
            batch.set(u"Task%1"_s.arg(i + 1), m_tasks[i]);
        put(input,
            { { u"TaskId"_s, 37 }, databaseId(), { u"TaskCount"_s, int(m_tasks.size()) }, { u"BatchTasks"_s, batch } });
    } catch (const ParcelError &) {
        refuse(u"Create input parcel fails."_s);
    }
    m_outputs.clear();
    TParcel output;
    if (!call(BalanceBinary, input, output))
        refuse(u"Remote procedure calling fails."_s);
    if (!output.GetBooleanGoods(u"Successful"))
        refuse(output.GetStringGoods(u"RemoteError"));
    const int count = qMin(output.GetIntegerGoods(u"_Output_Count"), MostInParcel);
    for (int i = 1; i <= count; ++i)
        m_outputs.append(output.parcel(u"Task%1_Output"_s.arg(i)));
    AbortMergeTasks();
    RetValueList = linesIn(output.GetStringGoods(u"RetValueList"));
}

const TParcel *TRemoteUniDac::GetOutputParcel(int index) const
{
    return index >= 0 && index < m_outputs.size() ? &m_outputs[index] : nullptr;
}
