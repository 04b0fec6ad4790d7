/*
 * Keeps a whole table in m_form: a head with three numbers, one slot for each field, then the
 * records. m_fields and the counters mirror the head and slots, and recordAt() computes positions
 * from them, so both sides have to change together and writeHead() must follow each change of a
 * count. Values are written straight into the block, which is why saving just hands it out and
 * Post() merely ends the mode. A filter is a list of record numbers that the GotoFiltered methods
 * step through.
 */
#include "exchange/parcel/MemTable.h"

#include "exchange/parcel/Bytes.h"
#include "exchange/parcel/Errors.h"
#include "platform/data/CodePage.h"
#include "platform/data/Files.h"

using namespace Qt::StringLiterals;

constexpr int HeadSize = 12;
// With slots of 40 bytes 307 fields fit, with slots of 64 bytes 192.
constexpr int DefinitionRoom = 12288; // limits how many fields other programs can take

static QByteArray wideBytes(QStringView text)
{
    QByteArray bytes;
    for (const QChar letter : text)
        appendNumber(bytes, letter.unicode());
    return bytes;
}

// Without the zeros behind it.
static QString wideText(QByteArrayView bytes)
{
    QString text;
    for (qsizetype at = 0; at < bytes.size(); at += 2)
        text.append(QChar(numberIn<char16_t>(bytes.sliced(at))));
    // Zeros inside the text stay; those that fill up the slot go.
    while (text.endsWith(QChar::Null))
        text.chop(1);
    return text;
}

static QString narrowText(QByteArrayView bytes)
{
    while (bytes.endsWith('\0'))
        bytes.chop(1);
    return QString::fromUtf8(bytes);
}

bool RecordTable::knows(TFieldType type) const
{
    // These kinds of whole numbers exist in the wide table alone.
    const bool wideOnly = type == ftWord || type == ftLongWord || type == ftShortint || type == ftByte;
    return type == ftString || (fieldWidth(type) > 0 && (wide() || !wideOnly));
}

int RecordTable::FindFieldDef(QStringView name) const
{
    for (int i = 0; i < FieldCount(); ++i)
        if (name.compare(m_fields[i].name, Qt::CaseInsensitive) == 0)
            return i;
    return -1;
}

QByteArray RecordTable::slot(const Field &field) const
{
    // A wide name is cut at 26 characters, so at least one zero of two bytes follows in its 54. A
    // narrow one may fill all 30 bytes and is padded with blanks.
    QByteArray slot = wide() ? wideBytes(QStringView(field.name).left(nameRoom() / 2 - 1))
                             : toCodePage(field.name).left(nameRoom()).leftJustified(nameRoom());
    slot.append(nameRoom() - slot.size(), '\0');
    appendNumber<quint8>(slot, field.type);
    appendNumber<qint32>(slot, field.width);
    appendNumber<qint32>(slot, field.offset);
    // This last byte completes the slot: 30 + 1 + 4 + 4 + 1 is 40, and 54 + 1 + 4 + 4 + 1 is 64,
    // as slotSize() says.
    slot.append('\0');
    return slot;
}

RecordTable::Field RecordTable::fieldOf(QByteArrayView slot) const
{
    ByteReader reader(slot);
    const QByteArrayView name = reader.bytes(nameRoom());
    Field field;
    field.name = wide() ? wideText(name) : trimmedName(fromCodePage(name)).toString();
    field.type = TFieldType(reader.number<quint8>());
    field.width = reader.number<qint32>();
    field.offset = reader.number<qint32>();
    // The slot doesn't hold the size, so it is worked out from the width: a wide text of 20 bytes
    // has size 10.
    field.size = field.type != ftString ? 0 : wide() ? field.width / 2 : field.width;
    return field;
}

void RecordTable::AddFieldDef(const QString &name, TFieldType type, int size)
{
    const qint64 width = type == ftString ? qint64(size) * (wide() ? 2 : 1) : fieldWidth(type);
    const bool room = (FieldCount() + 1) * slotSize() <= DefinitionRoom;
    // A definition that doesn't fit is ignored without notice, and the table stays as it was.
    if (!knows(type) || !room || width < 0 || m_recordSize + width > MaxDataSize)
        return;
    const QByteArray added = slot({ name, type, size, int(width), m_recordSize });

    // The new slot goes in front of the others, so the block lists the fields backwards: after A
    // and B it holds B, A, while m_fields holds A, B.
    QByteArray form = m_form.first(HeadSize) + added + m_form.sliced(HeadSize, recordAt(0) - HeadSize);
    // Each record grows at its end, so the offsets of the earlier fields remain valid and the new
    // field starts as zeros.
    for (int i = 0; i < m_recordCount; ++i)
        form += m_form.sliced(recordAt(i), m_recordSize) + QByteArray(width, '\0');
    m_form = form;
    // recordAt() depends on m_fields and m_recordSize, so they may change only after the old block
    // has been taken apart. Reading the slot back gives the name as it was cut for the form.
    m_fields.append(fieldOf(added));
    m_recordSize += int(width);
    writeHead();
}

// With narrow slots, 2 fields and records of 10 bytes, record 3 starts at 12 + 80 + 30 = 122.
// Record 0 starts where the definitions end, even if there are no records.
qsizetype RecordTable::recordAt(int recNo) const
{
    return HeadSize + qsizetype(slotSize()) * FieldCount() + qsizetype(recNo) * m_recordSize;
}

void RecordTable::writeHead()
{
    char *head = m_form.data();
    writeNumber<qint32>(head, FieldCount());
    writeNumber<qint32>(head + 4, m_recordCount);
    writeNumber<qint32>(head + 8, m_recordSize);
}

void RecordTable::forget()
{
    m_active = false;
    m_mode = Mode::Browse;
    // The head stays even in an empty table, since writeHead() and AddFieldDef() count on its 12
    // bytes.
    m_form = QByteArray(HeadSize, '\0');
    m_fields.clear();
    m_recordCount = 0;
    m_recordSize = 0;
    m_recNo = -1;
}

// The narrow table keeps its matches while records are added or edited, as their numbers don't
// shift.
void RecordTable::contentChanged()
{
    if (wide())
        StopFilter();
}

void RecordTable::Open()
{
    if (m_active || m_fields.isEmpty())
        return;
    m_active = true;
    contentChanged();
    if (OnTableOpened)
        OnTableOpened();
}

void RecordTable::Close()
{
    if (m_active)
        Clear();
}

void RecordTable::Clear()
{
    // The table is already empty when OnTableClosed is called, and it is called even if the table
    // wasn't open.
    forget();
    contentChanged();
    if (OnTableClosed)
        OnTableClosed();
}

void RecordTable::ClearRecords()
{
    m_form.truncate(recordAt(0));
    m_recordCount = 0;
    m_recNo = -1;
    m_mode = Mode::Browse;
    writeHead();
    contentChanged();
}

QVariant RecordTable::value(int field) const
{
    if (!onRecord() || field < 0 || field >= FieldCount())
        return {};
    const Field &definition = m_fields[field];
    const QByteArrayView bytes(m_form.constData() + recordAt(m_recNo) + definition.offset, definition.width);
    if (definition.type != ftString)
        return fixedValue(definition.type, bytes);
    return wide() ? wideText(bytes) : narrowText(bytes);
}

void RecordTable::setValue(int field, const QVariant &value)
{
    if (m_mode == Mode::Browse || !onRecord() || field < 0 || field >= FieldCount())
        return;
    const Field &definition = m_fields[field];
    QByteArray bytes = definition.type != ftString ? fixedBytes(definition.type, value)
        : wide()                                   ? wideBytes(value.toString())
                                                   : value.toString().toUtf8();
    // Cuts or fills the value to the width of the field: at width 3 "abcd" becomes "abc", and "a"
    // gets two zeros that wipe out what stood there.
    bytes.resize(definition.width, '\0');
    std::copy(bytes.cbegin(), bytes.cend(), m_form.data() + recordAt(m_recNo) + definition.offset);
}

QByteArray RecordTable::GetRecord() const
{
    return onRecord() ? m_form.sliced(recordAt(m_recNo), m_recordSize) : QByteArray();
}

void RecordTable::PutRecord(QByteArrayView record)
{
    // A record of another length would shift its fields or reach into the next record, so it is
    // ignored.
    if (onRecord() && record.size() == m_recordSize)
        std::copy(record.begin(), record.end(), m_form.data() + recordAt(m_recNo));
}

void RecordTable::begin(Mode mode)
{
    m_mode = mode;
    contentChanged();
}

void RecordTable::Append()
{
    if (!browsing())
        return;
    if (m_form.size() + m_recordSize > MaxDataSize)
        throw ParcelError(u"The table is too large"_s);
    m_form.append(m_recordSize, '\0');
    // The record counts from now on, not from Post(): with 3 records the cursor goes to 3 and the
    // count to 4.
    m_recNo = m_recordCount++;
    writeHead();
    begin(Mode::Append);
}

void RecordTable::Edit()
{
    if (browsing() && onRecord())
        begin(Mode::Edit);
}

void RecordTable::Post()
{
    if (m_mode != Mode::Browse)
        begin(Mode::Browse);
}

void RecordTable::Delete()
{
    if (!browsing() || !onRecord())
        return;
    m_form.remove(recordAt(m_recNo), m_recordSize);
    --m_recordCount;
    // The cursor keeps its number and so stands on the following record. If the last of 3 goes, it
    // steps back from 2 to 1; if the only one goes, it ends at -1.
    if (m_recNo == m_recordCount)
        --m_recNo;
    writeHead();
    // The matches are record numbers, and those behind the deleted record have shifted, so the
    // filter ends in the narrow table too.
    StopFilter();
}

void RecordTable::SetRecNo(int recNo)
{
    if (browsing())
        m_recNo = qBound(-1, recNo, m_recordCount);
}

void RecordTable::First() { SetRecNo(m_recordCount > 0 ? 0 : -1); }

void RecordTable::Last() { SetRecNo(m_recordCount - 1); }

void RecordTable::Next()
{
    // Without this the cursor of an empty table would go from -1 to 0.
    if (m_recordCount > 0)
        SetRecNo(m_recNo + 1);
}

void RecordTable::Prior()
{
    if (m_recordCount > 0)
        SetRecNo(m_recNo - 1);
}

void RecordTable::MoveBy(int distance)
{
    // Added in 64 bits, so that a large distance ends at the edge instead of overflowing.
    SetRecNo(int(qBound(qint64(-1), qint64(m_recNo) + distance, qint64(m_recordCount))));
}

bool RecordTable::Locate(int conditionTag)
{
    if (!m_active || !OnCompareRecord)
        return false;
    for (int i = 0; i < m_recordCount; ++i) {
        SetRecNo(i);
        if (OnCompareRecord(conditionTag))
            return true;
    }
    // Without a match the cursor ends behind the last record, where Eof() is true.
    SetRecNo(m_recordCount);
    return false;
}

int RecordTable::SetFilter(int conditionTag)
{
    if (!m_active || !OnCompareRecord)
        return 0;
    QList<int> matches;
    for (int i = 0; i < m_recordCount; ++i) {
        SetRecNo(i);
        // The handler is looked at again each time, since its own call may have removed it.
        if (OnCompareRecord && OnCompareRecord(conditionTag))
            matches.append(i);
    }
    // The earlier filter stays in place until each record has been asked about.
    m_matches = matches;
    SetRecNo(m_recordCount);
    GotoFilteredFirst();
    return MatchedCount();
}

void RecordTable::goToMatch(int match)
{
    m_currentMatch = match;
    SetRecNo(m_matches[match]);
}

void RecordTable::GotoFilteredFirst()
{
    if (!m_matches.isEmpty())
        goToMatch(0);
}

void RecordTable::GotoFilteredNext()
{
    if (m_currentMatch < MatchedCount() - 1)
        goToMatch(m_currentMatch + 1);
    else if (!wide())
        SetRecNo(m_recordCount);
}

void RecordTable::GotoFilteredPrior()
{
    // StopFilter() doesn't reset m_currentMatch, so it can lie beyond the list. With 5 left over
    // and no matches, 5 <= 0 fails and nothing is looked up.
    if (m_currentMatch > 0 && m_currentMatch <= MatchedCount())
        goToMatch(m_currentMatch - 1);
    else if (!wide())
        SetRecNo(-1);
}

void RecordTable::GotoFilteredLast()
{
    if (!m_matches.isEmpty())
        goToMatch(MatchedCount() - 1);
}

void RecordTable::GotoFilteredRecord(int match)
{
    if (match >= 0 && match < MatchedCount())
        SetRecNo(m_matches[match]);
}

QByteArray RecordTable::SaveToStream() const { return m_active ? m_form : QByteArray(); }

bool RecordTable::LoadFromStream(const QByteArray &form)
{
    ByteReader reader(form);
    const qint64 fieldCount = reader.number<qint32>();
    const qint64 recordCount = reader.number<qint32>();
    const qint64 recordSize = reader.number<qint32>();
    // The length has to be exact: 2 narrow fields and 5 records of 10 bytes make 12 + 80 + 50 =
    // 142. The numbers are 64 bits wide so that the products can't overflow.
    if (fieldCount <= 0 || fieldCount * slotSize() > DefinitionRoom || recordCount < 0 || recordSize <= 0
        || form.size() != HeadSize + fieldCount * slotSize() + recordCount * recordSize)
        return false;

    QList<Field> fields;
    for (qint64 i = 0; i < fieldCount; ++i) {
        const Field field = fieldOf(reader.bytes(slotSize()));
        // A text may have any width from 0 up; the other types must have just the one that belongs
        // to them.
        const bool sized = field.type == ftString ? field.width >= 0 : field.width == fieldWidth(field.type);
        if (!knows(field.type) || !sized || field.offset < 0 || qint64(field.offset) + field.width > recordSize)
            return false;
        // The slots come newest first, so putting each in front restores the order in which the
        // fields were added.
        fields.prepend(field);
    }

    // Nothing of the old table has been touched before this point. An open record is given up with
    // it, without a call to OnTableClosed.
    m_form = form;
    m_fields = fields;
    m_recordCount = int(recordCount);
    m_recordSize = int(recordSize);
    m_recNo = m_recordCount > 0 ? 0 : -1;
    m_mode = Mode::Browse;
    m_active = true;
    if (OnTableOpened)
        OnTableOpened();
    contentChanged();
    return true;
}

bool RecordTable::SaveToFile(const QString &fileName) const { return m_active && writeFile(fileName, m_form); }

bool RecordTable::LoadFromFile(const QString &fileName)
{
    const auto form = readFile(fileName);
    return form && LoadFromStream(*form);
}
