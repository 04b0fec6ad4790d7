#pragma once

#include "exchange/nodes/PluginCall.h"
#include "exchange/nodes/RemoteDb.h"

#include <QPointer>

// A database that a plug-in of a node serves.
class TRemoteUniDac : public RemoteDb
{
public:
    QPointer<TUserConnection> UserConn;
    LimitedNumber TaskTimeout = taskTimeout();
    Text<sameTrimmedText> DllPassword;
    Text<sameText> TargetNodeId;
    Text<sameName> TargetDatabaseId;
    bool EnableBCD = false;
    bool EnableFMTBCD = false;
    QStringList SQL; // for the calls that take no statement
    bool EnableLoadBalance = true;
    TParcel ParamParcel; // the values of :names in statements

    std::function<void(int allPages, int currentPage)> OnDatasetFetchProgress;
    std::function<void(const ParcelTable &page)> OnPageDataArrive;

    void GetLastError(QString &code, QString &text) override;
    // Any plug-in of the node. The second call may be passed on to another node.
    bool BinaryRPC(const QString &pluginId, const QString &password, const TParcel &input, TParcel &output);
    bool BalanceBinaryRPC(const QString &pluginId, const QString &password, const TParcel &input, TParcel &output);
    QString LastError() const { return m_lastError; }
    bool IsAnswered() const { return m_isAnswered; } // the last call, be it by a refusal
    qint64 AutoIncFieldValue() const { return m_autoIncFieldValue; }
    QString AfterAppendValue() const { return m_afterAppendValue; }

    // --- reading ---
    bool ReadDataset(const QString &sql, ParcelTable &rows) override;
    bool ReadDataset(ParcelTable &rows) { return ReadDataset(statement(), rows); }
    bool ReadSimpleResult(const QString &sql, QString &value);
    bool ReadSimpleResult(QString &value) { return ReadSimpleResult(statement(), value); }
    bool ReadTableHead(const QString &table, ParcelTable &head);
    bool CheckValueExists(const QStringList &statements, bool &exists);
    bool TableExists(const QString &table, bool &exists);

    // --- running ---
    bool ExecuteCommand(const QString &sql, int &recordsAffected) override;
    bool ExecuteCommand(int &recordsAffected) { return ExecuteCommand(statement(), recordsAffected); }
    bool ExecuteCommand(const QString &sql);
    bool ExecuteCommand() { return ExecuteCommand(statement()); }
    bool ExecuteBatchSql(const QStringList &statements, bool autoEscaping);
    bool ExecuteBatchSql(bool autoEscaping) { return ExecuteBatchSql(SQL, autoEscaping); }
    // The value is a result, or how many records were touched.
    bool ExecuteSql(const QString &sql, bool hasResult, QString &value);
    bool ExecuteSql(bool hasResult, QString &value) { return ExecuteSql(statement(), hasResult, value); }
    bool ExecuteStoredProc(const QString &name, TParcel &parameters) override;

    // --- writing ---
    bool WriteDataset(const ParcelTable &rows, const QString &table, const QString &removeCondition) override;
    bool UpdateDataset(
        const ParcelTable &rows, const QString &table, const QString &filterCondition, const QString &keyFields);
    bool CommitCdsDelta(const QString &table, const QString &keyFields, ClientDataset &rows) override;
    bool CommitSqlDelta(const QString &sql, ClientDataset &rows);
    bool CommitSqlDelta(ClientDataset &rows) { return CommitSqlDelta(statement(), rows); }
    // The value of that column is read back after the record was appended.
    bool AppendRecord(const QString &table, const TParcel &record, const QString &readAfterAppend = {});
    bool AppendRecord(const QString &table, const ParcelTable &record, const QString &readAfterAppend = {});
    bool UpdateRecord(const QString &table, const QString &filterCondition, const TParcel &record);
    bool UpdateRecord(const QString &table, const QString &filterCondition, const ParcelTable &record, bool ignoreNull);
    bool ClearField(const QString &table, const QString &field, const QString &locateCondition);
    bool GenerateId(const QString &table, const QString &keyField, QString &newId, const QString &constList,
        const QString &fieldMask, const QString &filterCondition);
    bool FreeUnusedId(
        const QString &table, const QString &keyField, const QString &idToFree, const QString &filterCondition);

    // --- large values; files lie on the node ---
    bool BlobFieldToStream(
        const QString &table, const QString &field, QByteArray &content, const QString &locateCondition);
    bool StreamToBlobField(
        const QByteArray &content, const QString &table, const QString &locateCondition, const QString &field);
    bool BlobFieldToFile(
        const QString &table, const QString &field, const QString &fileName, const QString &locateCondition);
    bool FileToBlobField(
        const QString &fileName, const QString &table, const QString &locateCondition, const QString &field);
    bool GetBlobFieldMd5(const QString &table, const QString &field, QString &digest, const QString &locateCondition);
    bool GetBlobFieldSha1(const QString &table, const QString &field, QString &digest, const QString &locateCondition);
    bool SaveToFile(const QString &sql, const QString &fileName, quint8 dataFormat);
    bool SaveToFile(const QString &fileName, quint8 dataFormat)
    {
        return SaveToFile(statement(), fileName, dataFormat);
    }
    bool LoadFromFile(const QString &fileName, const QString &table);

    // --- page by page ---
    bool ReadFirstPage(
        const QString &sql, int pageSize, bool &isLast, int &records, qint64 &session, ParcelTable &page);
    bool ReadNextPage(ParcelTable &page, bool &isLast, qint64 session);
    bool CloseQuerySession(qint64 session);
    bool ReadLargeDataset(const QString &sql, int pageSize, ParcelTable &rows);
    bool ReadLargeDataset(int pageSize, ParcelTable &rows) { return ReadLargeDataset(statement(), pageSize, rows); }
    bool DownloadLargeDataset(const QString &sql, int pageSize); // to OnPageDataArrive
    bool DownloadLargeDataset(int pageSize) { return DownloadLargeDataset(statement(), pageSize); }
    void ReadLargeCancel(); // before the next page

    // --- several results of one call, counted from 0 ---
    bool ReadMultipleDatasets(const QStringList &statements);
    bool ReadMultipleDatasets() { return ReadMultipleDatasets(SQL); }
    bool ReadStoredProcDataset(const QString &name, TParcel &parameters, int &datasetCount);
    bool GetResultDataset(int index, ParcelTable &rows) const;
    bool GetStoredProcDataset(int index, ParcelTable &rows) const { return GetResultDataset(index, rows); }
    void ClearResultDatasets() { m_results.clear(); }
    void ClearStoredProcDatasets() { ClearResultDatasets(); }

    // --- several tables written by one call ---
    bool AddWriteDataset(const QString &table, const QString &clearSql, const ParcelTable &rows);
    void ClearWriteDatasets() { m_writes.clear(); }
    bool WriteMultipleDatasets();

    // --- what writes is collected and then done as one; these throw MergeError ---
    void BeginMergeTasks();
    void CommitMergeTasks();
    void AbortMergeTasks();
    void BeginTrans() { BeginMergeTasks(); }
    void CommitTrans() { CommitMergeTasks(); }
    void RollbackTrans() { AbortMergeTasks(); }
    int OutputParcelCount() const { return int(m_outputs.size()); }
    const TParcel *GetOutputParcel(int index) const; // none: null
    void ClearOutputParcels() { m_outputs.clear(); }
    QStringList RetValueList;

    // --- the databases that the node knows ---
    struct DatabaseProperty
    {
        QString ProviderName = {};
        QString ConnectString = {};
        QString OptionList = {};
        int PoolSize = 0;
        int PoolUsed = 0;
        int PoolAllocated = 0;
        int ObjCreated = 0;
        int ObjActive = 0;
    };
    bool FetchDatabaseList(ParcelTable &databases);
    bool GetDatabaseProperty(const QString &databaseId, DatabaseProperty &property);
    bool RegisterDatabase(const QString &databaseId, const QString &providerName, const QString &optionList,
        const QString &connectString);
    bool UnregisterDatabase(const QString &databaseId);
    bool TestDatabase(const QString &providerName, const QString &connectString, const QString &optionList);
    bool TestDatabase(const QString &providerName, const QString &server, int port, const QString &userId,
        const QString &password, const QString &database, const QString &optionList, QString &connectString);
    bool TestDatabase(const QString &databaseId);
    bool CutAllConnections(const QString &databaseId);
    bool FetchUnidacOptionList(QString &options);
    bool FetchUnidacDBOptionList(const QString &databaseType, QString &options);
    bool GetEngineStatus(int &allParcels, int &unusedParcels);
    QString OptionListKey = QStringLiteral("qd83w)41ms_7e#pt"); // what the node enciphers option lists with

private:
    using Inputs = QList<TaskGoods>;
    using Reader = std::function<bool(const TParcel &output)>;
    enum Frame { Binary, BalanceBinary };
    enum Trait {
        Mergeable = 1,
        OfNode = 2, // needs no database
        Reading = 4, // tells more when it fails
    };
    struct Operation
    {
        int id;
        Frame frame;
        int traits = 0;
        Inputs before = {}; // its number
    };

    bool fail(const QString &text);
    QString statement() const { return linesOf(SQL); }
    bool isReady(bool withDatabase) const;
    bool call(Frame frame, const QString &pluginId, const QString &password, const TParcel &input, TParcel &output);
    bool call(Frame frame, const TParcel &input, TParcel &output);
    bool run(const Operation &operation, const Inputs &inputs, const Reader &read = {});
    bool administer(int task, const Inputs &inputs);
    TaskGoods databaseId() const;
    TaskGoods timeout() const;
    static TaskGoods unicode();
    Inputs decimals() const;
    Inputs parameters(const QString &sql) const;
    Inputs located(const QString &table, const QString &field, const QString &locateCondition) const;
    bool append(const QString &table, bool isTable, const QVariant &record, const QString &readAfterAppend);
    bool update(
        const QString &table, const QString &filterCondition, bool isTable, const QVariant &record, const Inputs &more);
    bool callProcedure(const QString &name, TParcel &parameters, bool hasResults, const Reader &read);
    bool takeParameters(const TParcel &output, TParcel &parameters);
    bool takeResults(const TParcel &output, int count);
    bool readPages(const QString &sql, int pageSize, const std::function<void(const ParcelTable &)> &take);

    QString m_lastError;
    bool m_isAnswered = true;
    qint64 m_autoIncFieldValue = -1;
    QString m_afterAppendValue;
    QList<QByteArray> m_results;
    QList<TParcel> m_writes;
    bool m_merging = false;
    QList<TParcel> m_tasks;
    QList<TParcel> m_outputs;
    bool m_readingPages = false;
    bool m_cancelled = false;
};
