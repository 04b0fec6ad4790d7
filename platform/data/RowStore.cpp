#include "platform/data/RowStore.h"

void RowStore::reset(const Rows &rows)
{
    QList<Column> columns;
    for (int i = 0; i < rows.columns().size(); ++i)
        columns.append({ rows.columns().at(i), rows.kind(i) });
    reset(columns);
    m_sent = rows;
    m_next = rows.count();
}

void RowStore::reset(const QList<Column> &columns)
{
    m_sent = {};
    m_columns = columns;
    m_own.clear();
    m_next = 0;
}

int RowStore::column(QStringView name) const
{
    for (int i = 0; i < m_columns.size(); ++i)
        if (isSameName(m_columns.at(i).name, name))
            return i;
    return -1;
}

Cells RowStore::cells(int row) const
{
    const auto own = m_own.constFind(row);
    if (own != m_own.cend())
        return *own;
    Cells cells;
    cells.reserve(m_columns.size());
    for (int i = 0; i < m_columns.size(); ++i)
        cells.append(raw(row, i).toByteArray());
    return cells;
}

int RowStore::append(const Cells &cells)
{
    m_own.insert(m_next, cells);
    return m_next++;
}

void RowStore::setCell(int row, int column, const QByteArray &text)
{
    auto own = m_own.find(row);
    if (own == m_own.end())
        own = m_own.insert(row, cells(row));
    (*own)[column] = text;
}
