#pragma once

#include "platform/data/Rows.h"

#include <QHash>

// One row, each cell as the server writes it; null is a null text.
using Cells = QList<QByteArray>;

// The rows as the server sent them, with changed and new rows on top. A row keeps its number for life, wherever it is
// shown; new ones count on from the last.
class RowStore
{
public:
    struct Column
    {
        QString name;
        Rows::Kind kind = Rows::Kind::Text;
    };

    void reset(const Rows &rows);
    void reset(const QList<Column> &columns);

    const QList<Column> &columns() const { return m_columns; }
    int column(QStringView name) const; // -1 when there is none

    QByteArrayView raw(int row, int column) const
    {
        if (!m_own.isEmpty() || row >= m_sent.count()) {
            const auto own = m_own.constFind(row);
            if (own != m_own.cend())
                return own->at(column).isNull() ? QByteArrayView() : QByteArrayView(own->at(column));
        }
        return m_sent.raw(row, column);
    }
    QVariant value(int row, int column) const { return serverValue(m_columns.at(column).kind, raw(row, column)); }
    QString text(int row, int column) const { return serverWords(m_columns.at(column).kind, raw(row, column)); }
    Cells cells(int row) const;

    int append(const Cells &cells);
    void replace(int row, const Cells &cells) { m_own.insert(row, cells); }
    void setCell(int row, int column, const QByteArray &text);
    void remove(int row) { m_own.remove(row); }

    const Rows &sent() const { return m_sent; }

private:
    Rows m_sent;
    QList<Column> m_columns;
    QHash<int, Cells> m_own;
    int m_next = 0;
};
