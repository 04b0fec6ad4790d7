#pragma once

#include "shared/parcel/Field.h"

#include <QString>
#include <optional>

// Rows of values under named columns, with nulls, texts of any length and decimals with all their digits: what a
// dataset is while it travels. Copies are cheap. Columns are found in any letter case.
class ParcelTable
{
public:
    struct Column
    {
        QString name;
        TFieldType type = ftString;
        int size = 0; // as the dataset tells it; values are never cut

        bool operator==(const Column &) const = default;
    };

    class Row
    {
    public:
        QVariant value(int column) const { return table->value(row, column); }
        QVariant value(QStringView column) const { return table->value(row, column); }
        QString text(QStringView column) const { return value(column).toString(); }
        double number(QStringView column) const { return value(column).toDouble(); }
        int integer(QStringView column) const { return qRound(number(column)); }

        const ParcelTable *table;
        int row;
    };

    class Iterator
    {
    public:
        Row operator*() const { return { table, row }; }
        Iterator &operator++()
        {
            ++row;
            return *this;
        }
        bool operator!=(const Iterator &other) const { return row != other.row; }

        const ParcelTable *table;
        int row;
    };

    explicit ParcelTable(const QList<Column> &columns = {});

    const QList<Column> &columns() const { return m_columns; }
    int column(QStringView name) const; // -1 when there is none
    int count() const { return int(m_rows.size()); }
    bool isEmpty() const { return m_rows.isEmpty(); }

    // One value for each column; an invalid one, or one that is missing, is null.
    void append(const QVariantList &values);

    // Null, and what isn't there, reads as an invalid value.
    QVariant value(int row, int column) const;
    QVariant value(int row, QStringView column) const { return value(row, this->column(column)); }

    Row operator[](int row) const { return { this, row }; }
    Iterator begin() const { return { this, 0 }; }
    Iterator end() const { return { this, count() }; }

    // The form in which it travels: "PTB1", the number of columns and of rows, 4 bytes each; for each column its type
    // in 1 byte, its size in 4, the length of its name in 2 and the name in UTF-8; for each row the end of each value,
    // in 4 bytes, counted from the first value, with the highest bit set for null, and then the values.
    QByteArray bytes() const { return m_bytes; }
    operator QVariant() const { return m_bytes; }
    // Nothing when they aren't such a form from end to end.
    static std::optional<ParcelTable> fromBytes(const QByteArray &bytes);

private:
    bool readRows(quint32 count, qsizetype from);

    QList<Column> m_columns;
    QByteArray m_bytes; // always complete
    QList<quint32> m_rows; // where each begins
};
