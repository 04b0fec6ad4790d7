#include "exchange/nodes/DbAccessor.h"

#include "exchange/parcel/Errors.h"
#include "exchange/parcel/Utilities.h"

#include <QScopeGuard>

using namespace Qt::StringLiterals;

// --- page by page ---

bool TDBAccessor::createQuerySession(const QString &sql, int pageSize, int &records)
{
    const bool created = runSql({ 70, 207004, 207005, 207006, Silent, 207004 }, sql,
        { { u"SQLCommand"_s, sql }, bcd(), { u"PageSize"_s, pageSize }, isolation() }, [&](const TParcel &reply) {
            m_queryId = reply.GetIntegerGoods(u"QueryId");
            m_querySessionId = reply.GetIntegerGoods(u"QuerySessionId");
            records = reply.GetIntegerGoods(u"AllRecords");
            return true;
        });
    m_inPageQuery = created;
    return created;
}

bool TDBAccessor::queryPage(ParcelTable &page)
{
    return run({ 71, 207104, 207105, 207106, OfSession | Silent },
        { { u"QueryId"_s, m_queryId }, { u"QuerySessionId"_s, m_querySessionId }, bcd() }, [&](const TParcel &reply) {
            return unpack(reply.GetBinaryGoods(u"PageData"), page)
                || fail(207107, u"Decompress the return dataset fail."_s);
        });
}

bool TDBAccessor::freeQuerySession()
{
    return run({ 73, 207304, 207305, 207306, OfSession | Silent },
        { { u"QueryId"_s, m_queryId }, { u"QuerySessionId"_s, m_querySessionId } }, [this](const TParcel &) {
            m_inPageQuery = false;
            return true;
        });
}

// A result without records has no pages; whenEmpty is asked instead.
bool TDBAccessor::readPages(
    const QString &sql, int recordsPerPage, const std::function<bool()> &whenEmpty, const PageTaker &take)
{
    const auto refuse = [this](const QString &text) {
        if (m_merging)
            throw MergeError(text);
        return false;
    };
    if (m_readingPages)
        return refuse(u"Method reentrant failed."_s);
    m_readingPages = true;
    m_cancelled = false;
    const auto ended = qScopeGuard([this] { m_readingPages = false; });

    int records = 0;
    const TParcel parameters = ParamParcel;
    if (!createQuerySession(sql, recordsPerPage, records))
        return refuse(u"Create page query session failed."_s);
    if (records <= 0) {
        freeQuerySession();
        ParamParcel = parameters;
        return whenEmpty();
    }

    const int pages = pageCount(records, recordsPerPage);
    bool done = true;
    for (int number = 1; number <= pages && done; ++number) {
        try {
            done = !m_cancelled && UserConnection && UserConnection->Connected && take(number, pages);
        } catch (const std::exception &) {
            done = false;
        }
        SafeDelay(10);
    }
    freeQuerySession();
    return done || refuse(u"Read large dataset from remote failed."_s);
}

void TDBAccessor::tellProgress(int pages, int number)
{
    if (OnDatasetFetchProgress)
        OnDatasetFetchProgress(pages, number);
}

bool TDBAccessor::ReadLargeDataset(const QString &sql, int recordsPerPage, ParcelTable &rows)
{
    ParcelTable all;
    const auto handOver = qScopeGuard([&] { rows = all; });
    return readPages(
        sql, recordsPerPage, [&] { return ReadDataset(sql, all, true); },
        [&](int number, int pages) {
            ParcelTable page;
            if (!queryPage(page))
                return false;
            appendRows(all, page);
            tellProgress(pages, number);
            return true;
        });
}

// Columns that the local table doesn't have are left out, and large values that are empty.
static void copyRow(const ParcelTable::Row &row, const QStringList &columns, const LocalTable &target)
{
    QStringList names;
    QVariantList values;
    for (const ParcelTable::Column &column : row.table->columns()) {
        const QVariant value = row.value(column.name);
        if (!columns.contains(column.name, Qt::CaseInsensitive))
            continue;
        if (column.type == ftBlob && value.toByteArray().isEmpty())
            continue;
        names += column.name;
        values += value;
    }
    target.append(names, values);
}

bool TDBAccessor::ReadLargeDataset(const QString &sql, int recordsPerPage, const LocalTable &target)
{
    constexpr int attempts = 3;
    return readPages(
        sql, recordsPerPage, [] { return true; },
        [&](int number, int pages) {
            const QStringList columns = target.columns();
            ParcelTable page;
            bool arrived = false;
            for (int i = 0; i < attempts && !arrived; ++i)
                arrived = queryPage(page);
            if (!arrived)
                return false;
            for (const auto row : page) {
                copyRow(row, columns, target);
                if (OnInsertToLocalProgress)
                    OnInsertToLocalProgress(page.count(), row.row + 1);
            }
            tellProgress(pages, number);
            return true;
        });
}

bool TDBAccessor::DownloadLargeDataset(const QString &sql, int recordsPerPage)
{
    const auto tell = [this](bool arrived, const ParcelTable &page) {
        if (arrived && OnPageDataArrive)
            OnPageDataArrive(page);
        return arrived;
    };
    ParcelTable page;
    return readPages(
        sql, recordsPerPage, [&] { return tell(ReadDataset(sql, page, true), page); },
        [&](int, int) { return tell(queryPage(page), page); });
}

void TDBAccessor::ReadLargeCancel()
{
    if (m_readingPages)
        m_cancelled = true;
}

// --- what writes is collected and then done as one ---

void TDBAccessor::BeginMergeTasks()
{
    if (!isReady({}))
        throw MergeError(u"System not ready to merge tasks."_s);
    if (m_merging)
        throw MergeError(u"Unable do it while transaction or merging session active."_s);
    AbortMergeTasks();
    m_merging = true;
}

void TDBAccessor::AbortMergeTasks()
{
    m_tasks.clear();
    RetValueList.clear();
    m_merging = false;
}

void TDBAccessor::CommitMergeTasks()
{
    const Task task{ 128, 0, 0, 0, Redirect };
    if (!isReady(task))
        throw MergeError(u"System not ready to commit merged tasks."_s);
    if (!m_merging)
        throw MergeError(u"No merged tasks exists to commit."_s);
    if (m_tasks.isEmpty()) {
        m_merging = false;
        return;
    }
    m_outputs.clear();
    TParcel request;
    try {
        TParcel batch;
        for (qsizetype i = 0; i < m_tasks.size(); ++i)
            batch.set(u"Task%1"_s.arg(i + 1), m_tasks[i]);
        const TaskGoods tasks = packed(u"BatchTasks"_s, batch.SaveToStream());
        if (!tasks.value.isValid())
            throw ParcelError(u"Zip failed."_s);
        UserConnection->PutAuthInfo(request, TargetNodeId);
        put(request,
            { { u"TaskId"_s, task.id }, { u"DatabaseId"_s, TargetDatabaseId(), TaskGoods::Secret }, bcd(), isolation(),
                { u"TaskCount"_s, int(m_tasks.size()) }, tasks });
    } catch (const ParcelError &) {
        throw MergeError(u"Create request parcel failed."_s);
    }
    const CommitResult result = commit(task, request);
    if (!result)
        throw MergeError(u"Communication error on commit task."_s);
    TParcel reply;
    reply.SetEncryptKey(request.EncryptKey());
    reply.LoadFromStream(result.reply);
    if (!reply.GetBooleanGoods(u"ProcessResult")) {
        const QString code = secretText(reply, u"ErrorCode");
        const QString text = secretText(reply, u"ErrorText");
        m_fault.set(code, text);
        throw MergeError(u"Remote processing failed: %1-%2"_s.arg(code, text));
    }
    const int count = qMin(reply.GetIntegerGoods(u"_Output_Count"), MostInParcel);
    for (int i = 1; i <= count; ++i)
        m_outputs.append(reply.parcel(u"Task%1_Output"_s.arg(i)));
    AbortMergeTasks();
    RetValueList = linesIn(reply.GetStringGoods(u"RetValueList"));
}

bool TDBAccessor::BeginTrans()
{
    BeginMergeTasks();
    return true;
}

bool TDBAccessor::CommitTrans()
{
    CommitMergeTasks();
    return true;
}

bool TDBAccessor::RollbackTrans()
{
    AbortMergeTasks();
    return true;
}

const TParcel *TDBAccessor::GetOutputParcel(int index) const
{
    return index >= 0 && index < m_outputs.size() ? &m_outputs[index] : nullptr;
}
