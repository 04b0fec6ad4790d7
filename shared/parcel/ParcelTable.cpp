/*
 * Keeps a table in its travelling form, one array of bytes, and decodes single values out of it on
 * demand. The constructor writes the head, append() adds rows behind it and corrects the number of
 * rows in place. fromBytes() takes over foreign bytes only after readRows() has walked through all
 * the rows, because value() relies on their ends without checking them again.
 */
#include "shared/parcel/ParcelTable.h"

#include "shared/parcel/Bytes.h"
#include "shared/parcel/Errors.h"

using namespace Qt::StringLiterals;

constexpr char Magic[] = "PTB1";
// Behind the 4 bytes of the magic and the 4 of the number of columns.
constexpr qsizetype RowCountAt = 8;
constexpr quint32 Null = 1u << 31;
constexpr qsizetype EndSize = sizeof(quint32);

ParcelTable::ParcelTable(const QList<Column> &columns)
    : m_columns(columns)
    , m_bytes(Magic)
{
    appendNumber<quint32>(m_bytes, columns.size());
    appendNumber<quint32>(m_bytes, 0);
    for (const Column &column : columns) {
        // The length of a name travels in 2 bytes, so more than 65535 bytes wouldn't fit.
        const QByteArray name = column.name.toUtf8().left(0xffff);
        appendNumber<quint8>(m_bytes, column.type);
        appendNumber<qint32>(m_bytes, column.size);
        appendNumber<quint16>(m_bytes, name.size());
        m_bytes += name;
    }
}

int ParcelTable::column(QStringView name) const
{
    for (int i = 0; i < m_columns.size(); ++i)
        if (name.compare(m_columns[i].name, Qt::CaseInsensitive) == 0)
            return i;
    return -1;
}

static QByteArray valueBytes(TFieldType type, const QVariant &value)
{
    if (fieldWidth(type) > 0)
        return fixedBytes(type, value);
    return type == ftBlob ? value.toByteArray() : value.toString().toUtf8();
}

void ParcelTable::append(const QVariantList &values)
{
    if (m_columns.isEmpty())
        throw ParcelError(u"A table without columns has no rows"_s);
    // Collected apart from the table, so that a row that is refused as too large leaves it as it
    // was.
    QByteArray ends;
    QByteArray cells;
    for (qsizetype i = 0; i < m_columns.size(); ++i) {
        const TFieldType type = m_columns[i].type;
        const bool null = isNull(type, values.value(i));
        if (!null)
            cells += valueBytes(type, values.value(i));
        // A null keeps the end of the value before it, beside the bit: for "ab", null and "c" the
        // ends are 2, 2 with the bit, and 3.
        appendNumber<quint32>(ends, quint32(cells.size()) | (null ? Null : 0));
    }
    if (m_bytes.size() + ends.size() + cells.size() > MaxDataSize)
        throw ParcelError(u"The table is too large"_s);
    m_rows.append(quint32(m_bytes.size()));
    m_bytes += ends + cells;
    writeNumber<quint32>(m_bytes.data() + RowCountAt, m_rows.size());
}

QVariant ParcelTable::value(int row, int column) const
{
    if (row < 0 || row >= count() || column < 0 || column >= m_columns.size())
        return {};
    const char *ends = m_bytes.constData() + m_rows[row];
    const auto endOf = [ends](int cell) { return cell < 0 ? 0 : qFromLittleEndian<quint32>(ends + cell * EndSize); };
    const quint32 end = endOf(column);
    if (end & Null)
        return {};
    // The value before may have been null, so its bit has to go: in the row "ab", null, "c" the
    // last value runs from 2 to 3.
    const quint32 begin = endOf(column - 1) & ~Null;
    const QByteArrayView cell(ends + m_columns.size() * EndSize + begin, end - begin);

    const TFieldType type = m_columns[column].type;
    if (fieldWidth(type) > 0)
        return fixedValue(type, cell);
    return type == ftBlob ? QVariant(cell.toByteArray()) : QVariant(QString::fromUtf8(cell));
}

std::optional<ParcelTable> ParcelTable::fromBytes(const QByteArray &bytes)
{
    ByteReader reader(bytes);
    if (reader.bytes(4) != Magic)
        return {};
    const quint32 columns = reader.number<quint32>();
    const quint32 rows = reader.number<quint32>();
    ParcelTable table;
    for (quint32 i = 0; i < columns && reader.ok(); ++i) {
        const auto type = TFieldType(reader.number<quint8>());
        const int size = reader.number<qint32>();
        const QString name = QString::fromUtf8(reader.bytes(reader.number<quint16>()));
        table.m_columns.append({ name, type, size });
    }
    table.m_bytes = bytes;
    // Rows without columns take no bytes, so their number couldn't be checked against the size.
    if (!reader.ok() || (columns == 0 && rows > 0) || !table.readRows(rows, bytes.size() - reader.left()))
        return {};
    return table;
}

bool ParcelTable::readRows(quint32 count, qsizetype from)
{
    const qsizetype endsSize = m_columns.size() * EndSize;
    // Checked before memory is reserved, so that a number of rows that the bytes can't hold costs
    // nothing.
    if (m_bytes.size() > MaxDataSize || count * endsSize > m_bytes.size() - from)
        return false;
    m_rows.reserve(count);
    for (; count > 0; --count) {
        if (endsSize > m_bytes.size() - from)
            return false;
        m_rows.append(quint32(from));
        const char *ends = m_bytes.constData() + from;
        quint32 last = 0;
        for (qsizetype i = 0; i < endsSize; i += EndSize) {
            const quint32 end = qFromLittleEndian<quint32>(ends + i) & ~Null;
            // Ends that fall would make the length of a value, end less begin, wrap around.
            if (end < last)
                return false;
            last = end;
        }
        from += endsSize;
        if (last > m_bytes.size() - from)
            return false;
        from += last;
    }
    // Bytes left over behind the last row make the whole invalid, too.
    return from == m_bytes.size();
}
