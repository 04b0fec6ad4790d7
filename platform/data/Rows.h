#pragma once

#include "platform/data/Values.h"

#include <QStringList>
#include <memory>

struct pg_result;

// The rows that the server sent, never copied out. Columns are found in any letter case; of two columns with one name
// the first counts.
class Rows
{
public:
    enum class Kind { Text, Integer, Number, Boolean, Time, Bytes };

    // One row; valid as long as a copy of its Rows lives.
    class Row
    {
    public:
        QVariant value(int column) const { return rows->value(row, column); }
        QVariant value(QStringView column) const { return rows->value(row, rows->column(column)); }
        QString text(QStringView column) const { return rows->text(row, column); }
        double number(QStringView column) const { return value(column).toDouble(); }
        int integer(QStringView column) const { return qRound(value(column).toDouble()); }
        bool isYes(QStringView column) const;
        Values values() const;

        const Rows *rows;
        int row;
    };

    class Iterator
    {
    public:
        Row operator*() const { return { rows, row }; }
        Iterator &operator++()
        {
            ++row;
            return *this;
        }
        bool operator!=(const Iterator &other) const { return row != other.row; }

        const Rows *rows;
        int row;
    };

    Rows() = default;
    explicit Rows(std::shared_ptr<pg_result> result);

    int count() const { return m_count; }
    bool isEmpty() const { return m_count == 0; }
    int affected() const; // rows that an insert, update or delete touched

    const QStringList &columns() const { return m_columns; }
    int column(QStringView name) const; // -1 when there is none
    bool has(QStringView name) const { return column(name) >= 0; }
    Kind kind(int column) const;

    // As the column's type says: text, whole number, double. Null is an invalid value.
    QVariant value(int row, int column) const;
    // Without blanks around it; null and a column that isn't there read as empty.
    QString text(int row, QStringView column) const;
    bool isNull(int row, int column) const;
    // The characters as sent, without a copy; numbers keep all their digits.
    QByteArrayView raw(int row, int column) const;

    // Where a column was taken from; all 0 when it was calculated.
    struct Origin
    {
        unsigned table = 0;
        int column = 0;
    };
    Origin origin(int column) const;

    Row operator[](int row) const { return { this, row }; }
    // The first row. Without rows, all its values read as empty.
    Row first() const { return { this, 0 }; }
    Iterator begin() const { return { this, 0 }; }
    Iterator end() const { return { this, m_count }; }

private:
    std::shared_ptr<pg_result> m_result;
    QStringList m_columns;
    int m_count = 0;
};

// What the server wrote, as a value and in the words that people read. Null is a view of nothing.
QVariant serverValue(Rows::Kind kind, QByteArrayView sent);
QString serverWords(Rows::Kind kind, QByteArrayView sent);
