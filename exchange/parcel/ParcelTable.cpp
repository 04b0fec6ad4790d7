/*
 * Builds, reads and checks a table that is kept in its travelling form all the time. append puts
 * values into m_bytes and their ends into m_ends, which stand apart while rows are added; bytes
 * joins the two, and the next append parts them again. value finds a cell from two neighbouring
 * ends, without walking through the rows. fromBytes accepts a form only after its ends have been
 * checked against its length.
 */
#include "exchange/parcel/ParcelTable.h"

#include "exchange/parcel/Bytes.h"
#include "exchange/parcel/Errors.h"

using namespace Qt::StringLiterals;

constexpr char Magic[] = "PTB1";
constexpr qsizetype RowCountAt = 8;
// The mark shares 4 bytes with the end itself, which leaves 31 bits for the offset.
constexpr quint32 Null = 1u << 31;
constexpr qsizetype EndSize = sizeof(quint32);

ParcelTable::ParcelTable(const QList<Column> &columns)
    : m_columns(columns)
    , m_bytes(Magic)
{
    appendNumber<quint32>(m_bytes, columns.size());
    appendNumber<quint32>(m_bytes, 0);
    for (const Column &column : columns) {
        // The length travels in 2 bytes, so a longer name is cut to 65535 bytes.
        const QByteArray name = column.name.toUtf8().left(0xffff);
        appendNumber<quint8>(m_bytes, column.type);
        appendNumber<qint32>(m_bytes, column.size);
        appendNumber<quint16>(m_bytes, name.size());
        m_bytes += name;
    }
    m_valuesAt = m_valuesEnd = m_bytes.size();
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
    // After bytes or fromBytes the ends lie behind the values. They are taken off here, so that
    // new values can follow the old ones directly.
    if (m_ends.isEmpty()) {
        m_ends = m_bytes.sliced(m_valuesEnd);
        m_bytes.truncate(m_valuesEnd);
    }
    for (qsizetype i = 0; i < m_columns.size(); ++i) {
        const TFieldType type = m_columns[i].type;
        const bool null = isNull(type, values.value(i));
        if (!null)
            m_bytes += valueBytes(type, values.value(i));
        // A null adds no bytes and repeats the end before it. A text of 3 bytes, a null and a text
        // of 2 bytes have the ends 3, 3 with the mark, and 5.
        appendNumber<quint32>(m_ends, quint32(m_bytes.size() - m_valuesAt) | (null ? Null : 0));
    }
    // Takes the whole row back: both buffers return to where they were, and m_count has not moved
    // yet.
    if (m_bytes.size() + m_ends.size() > MaxDataSize) {
        m_bytes.truncate(m_valuesEnd);
        m_ends.chop(m_columns.size() * EndSize);
        throw ParcelError(u"The table is too large"_s);
    }
    m_valuesEnd = m_bytes.size();
    writeNumber<quint32>(m_bytes.data() + RowCountAt, ++m_count);
}

QByteArray ParcelTable::bytes() const
{
    // An empty m_ends tells endOf and append that the ends are in m_bytes, so a second call adds
    // nothing.
    m_bytes += std::exchange(m_ends, {});
    return m_bytes;
}

quint32 ParcelTable::endOf(qsizetype value) const
{
    const char *ends = m_ends.isEmpty() ? m_bytes.constData() + m_valuesEnd : m_ends.constData();
    return qFromLittleEndian<quint32>(ends + value * EndSize);
}

QVariant ParcelTable::value(int row, int column) const
{
    if (row < 0 || row >= m_count || column < 0 || column >= m_columns.size())
        return {};
    const qsizetype at = row * m_columns.size() + column;
    const quint32 end = endOf(at);
    if (end & Null)
        return {};
    // In a table of 3 columns, row 2 and column 1 make value 7, which begins where value 6 ends.
    // The mark is masked off because a null in front still has a valid end.
    const quint32 begin = at == 0 ? 0 : endOf(at - 1) & ~Null;
    const QByteArrayView value(m_bytes.constData() + m_valuesAt + begin, end - begin);

    const TFieldType type = m_columns[column].type;
    if (fieldWidth(type) > 0)
        return fixedValue(type, value);
    return type == ftBlob ? QVariant(value.toByteArray()) : QVariant(QString::fromUtf8(value));
}

// A value that ends before the one in front of it makes a difference below 0, which has the highest bit. Without a way
// out of the loop the compiler can take many at a time.
static bool inOrder(const char *ends, qsizetype count)
{
    // Ends of 5 and then 3 differ by 0xFFFFFFFE, and its highest bit survives the OR.
    quint32 differences = 0;
    for (qsizetype i = 1; i < count; ++i) {
        const auto end = qFromLittleEndian<quint32>(ends + i * EndSize);
        const auto before = qFromLittleEndian<quint32>(ends + (i - 1) * EndSize);
        differences |= (end & ~Null) - (before & ~Null);
    }
    return !(differences & Null);
}

std::optional<ParcelTable> ParcelTable::fromBytes(const QByteArray &bytes)
{
    ByteReader reader(bytes);
    if (bytes.size() > MaxDataSize || reader.bytes(4) != Magic)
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
    // Dividing avoids a product that could overflow. With 40 bytes left there is room for 10 ends,
    // so 3 rows may have at most 3 columns.
    const qint64 room = reader.left() / EndSize;
    if (!reader.ok() || rows > room || (rows > 0 && (columns == 0 || columns > room / rows)))
        return {};

    const qsizetype values = qsizetype(rows) * columns;
    table.m_count = int(rows);
    table.m_valuesAt = bytes.size() - reader.left();
    table.m_valuesEnd = bytes.size() - values * EndSize;
    table.m_bytes = bytes;
    // The last end must fall exactly where the ends begin. Together with the order of the ends
    // this keeps each value inside the bytes.
    const qint64 last = values == 0 ? 0 : table.endOf(values - 1) & ~Null;
    if (last != table.m_valuesEnd - table.m_valuesAt || !inOrder(bytes.constData() + table.m_valuesEnd, values))
        return {};
    return table;
}
