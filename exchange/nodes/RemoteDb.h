#pragma once

#include "exchange/nodes/ClientDataset.h"
#include "exchange/parcel/Parcel.h"

#include <stdexcept>

// A database behind a node, as windows use it. What fails answers false, and the error tells why.
class RemoteDb
{
public:
    virtual ~RemoteDb() = default;

    virtual bool ReadDataset(const QString &sql, ParcelTable &rows) = 0;
    virtual bool ExecuteCommand(const QString &sql, int &recordsAffected) = 0;
    // The parameters carry their @, and come back with what the procedure put into them.
    virtual bool ExecuteStoredProc(const QString &name, TParcel &parameters) = 0;
    // Puts the rows into the table, after removing those that the condition tells.
    virtual bool WriteDataset(const ParcelTable &rows, const QString &table, const QString &condition) = 0;
    virtual bool CommitCdsDelta(const QString &table, const QString &keyFields, ClientDataset &rows) = 0;
    virtual void GetLastError(QString &code, QString &text) = 0;
};

// What can't be done while tasks are being collected, and a collection that failed.
class MergeError : public std::runtime_error
{
public:
    explicit MergeError(const QString &text)
        : std::runtime_error(text.toStdString())
    {
    }

    QString text() const { return QString::fromUtf8(what()); }
};

// Lists of statements and values travel as one text.
inline QString linesOf(const QStringList &lines) { return lines.join(QStringLiteral("\r\n")); }
QStringList linesIn(const QString &text);

// Takes over the columns of the first page.
void appendRows(ParcelTable &all, const ParcelTable &page);

int pageCount(int records, int recordsPerPage);

// Of results, tasks or tables that go into one parcel.
constexpr int MostInParcel = 128;
