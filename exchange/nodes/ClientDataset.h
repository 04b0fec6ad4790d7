#pragma once

#include "exchange/parcel/ParcelTable.h"

// Rows that remember what was changed in them, so that a node can do the same to its table.
class ClientDataset
{
public:
    explicit ClientDataset(const ParcelTable &rows = ParcelTable())
        : m_before(rows)
    {
        restart();
    }

    const QList<ParcelTable::Column> &columns() const { return m_before.columns(); }
    int count() const { return int(m_rows.size()); }
    QVariant value(int row, QStringView column) const;

    void append(const QVariantList &values);
    void set(int row, QStringView column, const QVariant &value);
    void remove(int row);

    ParcelTable rows() const;

    int ChangeCount() const;
    // The changes, with what became of each row in a last column: 0 as it was before the change in the next row, 1
    // changed, 2 new, 3 deleted.
    ParcelTable Delta() const;
    ParcelTable ModifiedRows() const;
    void MergeChangeLog(); // from now on it was always like this

private:
    struct Row
    {
        int before; // -1 for a new one
        QVariantList now; // empty for one that wasn't changed
    };
    void restart();
    QVariantList valuesBefore(int row) const;
    QVariantList values(const Row &row) const { return row.now.isEmpty() ? valuesBefore(row.before) : row.now; }

    ParcelTable m_before;
    QList<Row> m_rows;
    QList<int> m_deleted;
};
