#pragma once

#include "exchange/nodes/RemoteDb.h"
#include "exchange/nodes/TaskCommit.h"

#include <QPointer>

enum TIsolationLevel {
    ilUnspecified,
    ilChaos,
    ilReadUncommitted,
    ilBrowse,
    ilCursorStability,
    ilReadCommitted,
    ilRepeatableRead,
    ilSerializable,
    ilIsolated,
};

// A table of a local database that a large result is copied to. Both may throw.
struct LocalTable
{
    std::function<QStringList()> columns; // those that can be written
    std::function<void(const QStringList &columns, const QVariantList &values)> append;
};

// A database that a node serves itself. While tasks are being merged, what fails throws MergeError.
class TDBAccessor : public RemoteDb
{
public:
    QPointer<TUserConnection> UserConnection;
    LimitedNumber TaskTimeout{ 30, 1, 900 };
    Text<sameName> TargetNodeId;
    Text<sameName> TargetDatabaseId;
    bool EnableBCD = false;
    TIsolationLevel IsolationLevel = ilCursorStability;
    QStringList SQL; // for the calls that take no statement
    bool EnableLoadBalance = true; // the node may pass a task on to another
    TParcel ParamParcel; // the values of :names in the next statement

    std::function<void()> OnCommandSuccess;
    std::function<void()> OnCommandFail;
    std::function<void(int allPages, int currentPage)> OnDatasetFetchProgress;
    std::function<void(const ParcelTable &page)> OnPageDataArrive;
    std::function<void(int allRecords, int currentRecord)> OnInsertToLocalProgress;

    // These forget it.
    void GetLastError(QString &code, QString &text) override { m_fault.take(code, text); }
    QString LastError() { return m_fault.take(); }
    int AutoIncFieldValue() const { return m_autoIncFieldValue; }
    QString AfterAppendValue() const { return m_afterAppendValue; }

    // --- statements, procedures, keys ---
    bool ExecuteSql(const QString &sql, bool hasResult, QString &value);
    bool ExecuteSql(bool hasResult, QString &value) { return ExecuteSql(linesOf(SQL), hasResult, value); }
    bool ExecuteCommand(const QString &sql, int &recordsAffected) override;
    bool ExecuteCommand(int &recordsAffected) { return ExecuteCommand(linesOf(SQL), recordsAffected); }
    bool ExecuteCommand(const QString &sql);
    bool ExecuteCommand() { return ExecuteCommand(linesOf(SQL)); }
    bool ExecuteBatchSql(const QStringList &statements, bool escapingCrLf);
    bool ExecuteBatchSql(bool escapingCrLf) { return ExecuteBatchSql(SQL, escapingCrLf); }
    bool ReadSimpleResult(const QString &sql, QString &value);
    bool ReadSimpleResult(QString &value) { return ReadSimpleResult(linesOf(SQL), value); }
    bool CheckValueExists(const QStringList &statements, bool &exists);
    bool CheckValueExists(bool &exists) { return CheckValueExists(SQL, exists); }
    bool TableExists(const QString &table, bool &exists);
    bool ExecuteStoredProc(const QString &name, TParcel &parameters) override;
    bool GenerateId(const QString &table, const QString &keyField, const QString &filterCondition,
        const QString &fieldMask, const QString &constList, QString &newId);
    bool FreeUnusedId(
        const QString &table, const QString &keyField, const QString &filterCondition, const QString &idToFree);

    // --- reading ---
    bool ReadDataset(const QString &sql, ParcelTable &rows) override { return ReadDataset(sql, rows, false); }
    bool ReadDataset(const QString &sql, ParcelTable &rows, bool useAdoStream);
    bool ReadDataset(ParcelTable &rows, bool useAdoStream) { return ReadDataset(linesOf(SQL), rows, useAdoStream); }
    bool ReadTableHead(const QString &table, ParcelTable &head);
    // Several results, counted from 0.
    bool ReadMultipleDatasets(const QStringList &statements);
    bool ReadMultipleDatasets() { return ReadMultipleDatasets(SQL); }
    bool GetResultDataset(int index, ParcelTable &rows) const { return unpack(m_results.value(index), rows); }
    void ClearResultDatasets() { m_results.clear(); }
    bool ReadStoredProcDataset(const QString &name, TParcel &parameters, int &datasetCount);
    bool GetStoredProcDataset(int index, ParcelTable &rows) const { return unpack(m_procResults.value(index), rows); }
    void ClearStoredProcDatasets() { m_procResults.clear(); }

    // --- page by page, while the windows live ---
    bool ReadLargeDataset(const QString &sql, int recordsPerPage, ParcelTable &rows);
    bool ReadLargeDataset(int recordsPerPage, ParcelTable &rows)
    {
        return ReadLargeDataset(linesOf(SQL), recordsPerPage, rows);
    }
    bool ReadLargeDataset(const QString &sql, int recordsPerPage, const LocalTable &target);
    bool ReadLargeDataset(int recordsPerPage, const LocalTable &target)
    {
        return ReadLargeDataset(linesOf(SQL), recordsPerPage, target);
    }
    bool DownloadLargeDataset(const QString &sql, int recordsPerPage); // to OnPageDataArrive
    bool DownloadLargeDataset(int recordsPerPage) { return DownloadLargeDataset(linesOf(SQL), recordsPerPage); }
    void ReadLargeCancel(); // before the next page
    bool InPageQuery() const { return m_inPageQuery; }
    int PageQueryId() const { return m_queryId; }
    int PageQuerySessionId() const { return m_querySessionId; }

    // --- writing ---
    bool WriteDataset(const ParcelTable &rows, const QString &table, const QString &condition) override;
    bool UpdateDataset(
        const ParcelTable &rows, const QString &table, const QString &keyFields, const QString &filterCondition);
    bool AppendRecord(const QString &table, const TParcel &record, const QString &readAfterAppend = {});
    bool AppendRecord(const QString &table, const ParcelTable &record, const QString &readAfterAppend = {});
    bool UpdateRecord(const QString &table, const QString &filterCondition, const TParcel &record);
    bool UpdateRecord(const QString &table, const QString &filterCondition, const ParcelTable &record, bool ignoreNull);
    // A node can't see in changes alone which values were emptied; updateNull sends the changed rows as well.
    bool CommitCdsDelta(const QString &table, const QString &keyFields, ClientDataset &rows) override
    {
        return CommitCdsDelta(table, keyFields, rows, false);
    }
    bool CommitCdsDelta(const QString &table, const QString &keyFields, ClientDataset &rows, bool updateNull);
    bool CommitStrictDelta(const QString &table, const QString &keyFields, ClientDataset &rows, bool updateNull);
    bool CommitCdsDelta(const QString &sql, ClientDataset &rows);
    bool CommitCdsDelta(ClientDataset &rows) { return CommitCdsDelta(linesOf(SQL), rows); }
    bool AddWriteDataset(const QString &table, const QString &clearSql, const ParcelTable &rows);
    void ClearWriteDatasets() { m_writes.clear(); }
    bool WriteMultipleDatasets();

    // --- large values; files lie on the node ---
    bool FileToBlobField(
        const QString &fileName, const QString &table, const QString &field, const QString &locateCondition);
    bool BlobFieldToFile(
        const QString &table, const QString &field, const QString &locateCondition, const QString &fileName);
    bool SaveToFile(const QString &sql, const QString &fileName, int dataFormat);
    bool SaveToFile(const QString &fileName, int dataFormat) { return SaveToFile(linesOf(SQL), fileName, dataFormat); }
    bool LoadFromFile(const QString &fileName, const QString &table);
    bool ClearBlobField(const QString &table, const QString &field, const QString &locateCondition);
    bool BlobFieldToStream(
        const QString &table, const QString &field, const QString &locateCondition, QByteArray &content);
    bool StreamToBlobField(
        const QByteArray &content, const QString &table, const QString &field, const QString &locateCondition);
    bool GetBlobFieldMd5(const QString &table, const QString &field, const QString &locateCondition, QString &md5);
    bool GetBlobFieldSha1(const QString &table, const QString &field, const QString &locateCondition, QString &sha1);

    // --- what writes is collected and then done as one ---
    void BeginMergeTasks();
    void CommitMergeTasks();
    void AbortMergeTasks();
    bool BeginTrans();
    bool CommitTrans();
    bool RollbackTrans();
    bool InMerging() const { return m_merging; }
    int OutputParcelCount() const { return int(m_outputs.size()); }
    const TParcel *GetOutputParcel(int index) const; // none: null
    void ClearOutputParcels() { m_outputs.clear(); }
    QStringList RetValueList;

private:
    using Inputs = QList<TaskGoods>;
    using Reader = std::function<bool(const TParcel &reply)>;

    enum Trait {
        Redirect = 1, // with EnableLoadBalance
        Mergeable = 2,
        Tells = 4, // raises the command events
        Silent = 8, // throws nothing
        OfSession = 16, // needs a query session instead of a database, and goes to its node
        UsesParameters = 32, // ParamParcel is emptied when it is queued
        Creates = 64, // the word for a request that can't be built
    };
    struct Task
    {
        int id;
        // The codes of what can go wrong, without the 0 in front.
        int notReady;
        int invalidReply;
        int commitFailed;
        int traits;
        int notPacked = 0;
    };

    bool run(const Task &task, const Inputs &inputs, const Reader &read = {}, bool ready = true);
    bool runSql(const Task &task, const QString &sql, const Inputs &inputs, const Reader &read = {});
    bool finish(const Task &task, const TParcel &request, const Reader &read);
    CommitResult commit(const Task &task, const TParcel &request);
    bool fail(int code, const QString &text);
    bool refuse(const Task &task, int code, const QString &text); // throws while merging
    bool isReady(const Task &task) const;

    TaskGoods bcd() const { return { QStringLiteral("EnableBCD"), EnableBCD }; }
    TaskGoods isolation() const { return { QStringLiteral("IsolationLevel"), int(IsolationLevel) }; }
    TaskGoods timeout() const { return { QStringLiteral("CommandTimeout"), int(TaskTimeout) }; }
    Inputs common() const { return { timeout(), bcd(), isolation() }; }

    // Datasets and parcels travel packed.
    TaskGoods packed(const QString &name, const QByteArray &plain) const;
    bool unpack(const QByteArray &packed, ParcelTable &rows) const;

    bool takeParameters(const TParcel &reply, TParcel &parameters);
    bool commitDelta(
        const QString &table, const QString &keyFields, ClientDataset &rows, bool updateNull, bool matchStrictly);
    bool append(
        const QString &table, const TaskGoods &record, bool isTable, bool ready, const QString &readAfterAppend);
    bool update(const QString &table, const QString &filterCondition, const TaskGoods &record, bool isTable, bool ready,
        const Inputs &more = {});

    bool createQuerySession(const QString &sql, int pageSize, int &records);
    bool queryPage(ParcelTable &page);
    bool freeQuerySession();
    using PageTaker = std::function<bool(int number, int pages)>;
    bool readPages(
        const QString &sql, int recordsPerPage, const std::function<bool()> &whenEmpty, const PageTaker &take);
    void tellProgress(int pages, int number);

    LastFault m_fault;
    int m_autoIncFieldValue = 0;
    QString m_afterAppendValue;
    QList<QByteArray> m_results;
    QList<QByteArray> m_procResults;
    QList<TParcel> m_writes;
    bool m_merging = false;
    QList<TParcel> m_tasks;
    QList<TParcel> m_outputs;
    bool m_inPageQuery = false;
    int m_queryId = 0;
    int m_querySessionId = 0;
    bool m_readingPages = false;
    bool m_cancelled = false;
};
