#pragma once

#include "platform/data/Database.h"
#include "platform/data/RowStore.h"

// Writes single rows to one table. It knows which columns of a result came from that table, so a statement may join
// others and rename columns. A result that takes nothing from it directly (a view, a function) is matched by name.
class TableWriter
{
public:
    // Without a key, the table's primary key.
    TableWriter(Database &database, const QString &table, const QStringList &key, const RowStore &rows);
    bool fits(const RowStore &rows) const; // another result with the same columns

    // A new row, what has become of one, or one that goes.
    struct Change
    {
        Cells before, row;
    };
    // Returns the row as it now stands in the table, with what the database filled in. Sends only what differs. Throws
    // RowChanged when somebody else has changed one of these cells meanwhile.
    Cells write(const Change &change) const;
    // Many in one trip, inside a transaction. `at` is the one that has thrown RowChanged.
    QList<Cells> write(const QList<Change> &changes, qsizetype &at) const;
    // Refuses a number that its column doesn't take, while whoever typed it still sees where.
    void judge(int column, const QVariant &number) const;
    // As it stands now; nothing when it is gone.
    std::optional<Cells> read(const Cells &row) const;

private:
    struct Field
    {
        QString name; // in the table
        int column; // of the result
        char category; // N number, S text, D date or time ...
        QString domain; // the type that has a rule of its own
        bool required;
        bool key;
    };
    Query queryFor(const Change &change) const; // none when nothing differs
    Query insertion(const Cells &row) const;
    Query update(const Cells &before, const Cells &row) const;
    Cells taken(const Change &change, const Rows &answer) const;
    QString names() const;
    QString whereKey(const Cells &row, Values &values) const;
    QVariant sendable(const Field &field, const QByteArray &text) const;
    Cells merged(const Cells &row, const Rows &answer) const;

    Database &m_database;
    QString m_table;
    QList<Field> m_fields;
    QList<int> m_workedOut; // though named like a column of the table: what is typed there would be lost
    QStringList m_result; // the columns that it was made for, and where they come from
    bool m_isUnique = false; // the key tells all rows of the table apart
};
