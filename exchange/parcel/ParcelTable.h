#pragma once

#include "exchange/parcel/Field.h"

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
    int count() const { return m_count; }
    bool isEmpty() const { return m_count == 0; }

    // One value for each column; an invalid one, or one that is missing, is null.
    void append(const QVariantList &values);

    // Null, and what isn't there, reads as an invalid value.
    QVariant value(int row, int column) const;
    QVariant value(int row, QStringView column) const { return value(row, this->column(column)); }

    Row operator[](int row) const { return { this, row }; }
    Iterator begin() const { return { this, 0 }; }
    Iterator end() const { return { this, count() }; }

    // The form in which it travels: "PTB1", the number of columns and of rows, 4 bytes each; for each column its type
    // in 1 byte, its size in 4, the length of its name in 2 and the name in UTF-8; then the values, row by row; then
    // for each value in 4 bytes where it ends, counted from the first one, with the highest bit set for null.
    QByteArray bytes() const;
    operator QVariant() const { return bytes(); }
    // Nothing when they aren't such a form from end to end.
    static std::optional<ParcelTable> fromBytes(const QByteArray &bytes);

private:
    quint32 endOf(qsizetype value) const; // with the mark for null

    QList<Column> m_columns;
    int m_count = 0;
    qsizetype m_valuesAt = 0;
    qsizetype m_valuesEnd = 0;
    mutable QByteArray m_bytes; // the form, without the ends while these stand by themselves
    mutable QByteArray m_ends;
};
