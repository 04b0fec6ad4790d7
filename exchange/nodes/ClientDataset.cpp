#include "exchange/nodes/ClientDataset.h"

using namespace Qt::StringLiterals;

enum Status { Before, Changed, New, Deleted };

void ClientDataset::restart()
{
    m_deleted.clear();
    m_rows.resize(m_before.count());
    for (int i = 0; i < m_rows.size(); ++i)
        m_rows[i] = { i, {} };
}

QVariantList ClientDataset::valuesBefore(int row) const
{
    QVariantList values;
    for (int i = 0; i < columns().size(); ++i)
        values.append(m_before.value(row, i));
    return values;
}

QVariant ClientDataset::value(int row, QStringView column) const
{
    const int at = m_before.column(column);
    if (row < 0 || row >= count() || at < 0)
        return {};
    const Row &found = m_rows[row];
    return found.now.isEmpty() ? m_before.value(found.before, at) : found.now.value(at);
}

void ClientDataset::append(const QVariantList &values)
{
    m_rows.append({ -1, values });
    m_rows.last().now.resize(columns().size());
}

void ClientDataset::set(int row, QStringView column, const QVariant &value)
{
    const int at = m_before.column(column);
    if (row < 0 || row >= count() || at < 0)
        return;
    Row &changed = m_rows[row];
    changed.now = values(changed);
    changed.now[at] = value;
}

void ClientDataset::remove(int row)
{
    if (row < 0 || row >= count())
        return;
    if (m_rows[row].before >= 0)
        m_deleted.append(m_rows[row].before);
    m_rows.removeAt(row);
}

ParcelTable ClientDataset::rows() const
{
    if (ChangeCount() == 0)
        return m_before;
    ParcelTable table(columns());
    for (const Row &row : m_rows)
        table.append(values(row));
    return table;
}

int ClientDataset::ChangeCount() const
{
    const auto changed = [](const Row &row) { return !row.now.isEmpty(); };
    return int(m_deleted.size() + std::count_if(m_rows.begin(), m_rows.end(), changed));
}

ParcelTable ClientDataset::Delta() const
{
    ParcelTable delta(columns() + QList<ParcelTable::Column>{ { u"UpdateStatus"_s, ftByte } });
    const auto add = [&](QVariantList values, Status status) { delta.append(values << int(status)); };
    for (const int row : m_deleted)
        add(valuesBefore(row), Deleted);
    for (const Row &row : m_rows) {
        if (row.now.isEmpty())
            continue;
        if (row.before >= 0)
            add(valuesBefore(row.before), Before);
        add(row.now, row.before >= 0 ? Changed : New);
    }
    return delta;
}

ParcelTable ClientDataset::ModifiedRows() const
{
    ParcelTable table(columns());
    for (const Row &row : m_rows)
        if (row.before >= 0 && !row.now.isEmpty())
            table.append(row.now);
    return table;
}

void ClientDataset::MergeChangeLog()
{
    m_before = rows();
    restart();
}
