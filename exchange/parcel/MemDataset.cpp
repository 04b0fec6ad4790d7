/*
 * Keeps the records of a dataset one behind the other in m_store, each laid out by layoutOf() as
 * null bits, values at fixed offsets and a tail. Append() and Edit() put a record into m_record,
 * setValue() changes it there, and Post() writes it to m_store; until then Cancel() can drop it.
 * The moves post an open record before they look for one that the filter accepts. Open() lays out
 * FieldDefs itself if CreateTable() hasn't run yet. LoadFromStream() checks a form in full before
 * it replaces the old contents.
 */
#include "exchange/parcel/MemDataset.h"

#include "exchange/parcel/Bytes.h"
#include "platform/data/CodePage.h"
#include "platform/data/Files.h"

#include <QScopedValueRollback>
#include <cmath>

using namespace Qt::StringLiterals;

constexpr int InformationSize = 8; // behind the values of each record; readers don't look at it
constexpr qint64 FirstDay = 1721426; // 1 January of year 1, which is day 1, as a Julian day
constexpr qint64 MillisecondsOfDay = 86400000;
enum Marker : qint32 { EndMarker, DefinitionsMarker, DataMarker };

static bool isText(TFieldType type) { return type == ftString || type == ftFixedChar; }

// 0 for the types that such a dataset doesn't know.
static qint64 slotWidth(TFieldType type, int size)
{
    switch (type) {
    case ftString:
    case ftFixedChar:
        // One byte more than the size leaves room for the zero behind a text.
        return qint64(size) + 1;
    case ftBoolean:
        return 2;
    case ftSmallint:
    case ftInteger:
    case ftFloat:
    case ftDate:
    case ftTime:
    case ftDateTime:
    case ftLargeint:
        return fieldWidth(type);
    default:
        return 0;
    }
}

static QVariant slotValue(TFieldType type, QByteArrayView slot)
{
    switch (type) {
    case ftString:
    case ftFixedChar: {
        // A text that fills its slot has no zero behind it, so the whole slot counts then.
        const qsizetype end = slot.indexOf('\0');
        return QString::fromUtf8(end < 0 ? slot : slot.first(end));
    }
    case ftBoolean:
        return numberIn<qint16>(slot) != 0;
    case ftDate:
        // Day 1 gives FirstDay itself, hence the 1 taken off.
        return QDate::fromJulianDay(FirstDay - 1 + numberIn<qint32>(slot));
    case ftTime:
        return QTime::fromMSecsSinceStartOfDay(numberIn<qint32>(slot));
    case ftDateTime: {
        constexpr double farthest = 1e15;
        const double moment = numberIn<double>(slot);
        // Written as a negation so that NaN is refused too. The upper bound keeps the rounding and
        // the day number in range.
        if (!(moment >= 0 && moment < farthest))
            return {};
        const qint64 milliseconds = std::llround(moment);
        // 86400000 divides into day 1 and 0 milliseconds, which is midnight on 1 January of year
        // 1.
        return QDateTime(QDate::fromJulianDay(FirstDay - 1 + milliseconds / MillisecondsOfDay),
            QTime::fromMSecsSinceStartOfDay(int(milliseconds % MillisecondsOfDay)));
    }
    default:
        return fixedValue(type, slot);
    }
}

// The size is measured in the code page, but the slot holds UTF-8. A text of at most size bytes in
// UTF-8 stays whole. A longer one is first cut in the code page, then to the slot: with size 3 and
// one byte per letter there, "äöüß" becomes "äöü", and 4 bytes of UTF-8 leave "äö".
static QByteArray slotText(QString text, int size)
{
    if (text.toUtf8().size() > size)
        text = fromCodePage(toCodePage(text).left(size));
    return text.toUtf8().left(size + 1);
}

static qint64 dayOf(QDate date) { return date.toJulianDay() - FirstDay + 1; }

static QByteArray slotBytes(TFieldType type, int size, const QVariant &value)
{
    QByteArray slot;
    if (isText(type))
        slot = slotText(value.toString(), size);
    else if (type == ftBoolean)
        appendNumber<qint16>(slot, value.toBool());
    else if (type == ftDate)
        appendNumber<qint32>(slot, qint32(dayOf(value.toDate())));
    else if (type == ftTime)
        appendNumber<qint32>(slot, value.toTime().msecsSinceStartOfDay());
    else if (type == ftDateTime)
        appendNumber<double>(slot,
            double(dayOf(value.toDateTime().date()) * MillisecondsOfDay
                + value.toDateTime().time().msecsSinceStartOfDay()));
    else
        slot = fixedBytes(type, value);
    // Brings the bytes to the full width of the slot, so that setValue() overwrites all of an
    // earlier, longer text.
    slot.resize(slotWidth(type, size), '\0');
    return slot;
}

// Places the values in the order of the fields, without gaps. A Boolean and a text of size 10 need
// one byte of null bits, so they start at 1 and 3; the text takes 11 bytes and ends at 14, and the
// record size is 22.
TMemDataset::Layout TMemDataset::layoutOf(const QList<FieldDef> &fields)
{
    Layout layout;
    layout.fields = fields;
    qint64 offset = (fields.size() + 7) / 8; // one bit for each field tells that it has a value
    for (const FieldDef &field : fields) {
        const qint64 width = slotWidth(field.type, field.size);
        // Also refuses a text with a negative size, as its width would be 0 or less. The limit is
        // tested in 64 bits, before the offset is narrowed to int.
        if (width <= 0 || offset + width > MaxDataSize)
            throw MDSError(u"Fieldtype of Field \"%1\" not supported."_s.arg(field.name));
        layout.offsets.append(int(offset));
        offset += width;
    }
    // Even without fields a record has a size above 0, which LoadFromStream() relies on when it
    // divides by it.
    layout.recordSize = int(offset) + InformationSize;
    return layout;
}

void TMemDataset::CreateTable()
{
    if (m_open)
        throw MDSError(u"Cannot perform this operation on an open dataset"_s);
    // Throws for an unsupported field before anything has changed, so the old layout and records
    // stay together.
    m_layout = layoutOf(FieldDefs);
    m_created = true;
    Clear(false);
}

// Drops the records and any open edit without saving. With clearDefs the dataset is closed as well
// and forgets its definitions; without it, m_open and m_modified stay as they are.
void TMemDataset::Clear(bool clearDefs)
{
    m_store.clear();
    m_count = 0;
    m_current = -1;
    m_bof = m_eof = true;
    m_state = State::Browse;
    if (clearDefs) {
        m_open = m_created = m_modified = false;
        FieldDefs.clear();
        m_layout = layoutOf({});
    }
}

void TMemDataset::Open()
{
    if (m_open)
        return;
    // LoadFromStream() ends in show(), so nothing is left to do here.
    if (!FileName.isEmpty())
        return LoadFromFile(FileName);
    if (!m_created)
        CreateTable();
    show();
}

void TMemDataset::show()
{
    // Has to come before First(), which throws on a closed dataset.
    m_open = true;
    First();
}

void TMemDataset::Close()
{
    if (!m_open)
        return;
    // An edit that wasn't posted is dropped, not saved. If writing the file then throws, the
    // dataset stays open and still counts as modified.
    Cancel();
    if (m_modified && !FileName.isEmpty())
        SaveToFile(FileName);
    m_open = false;
    m_modified = false;
}

void TMemDataset::requireOpen() const
{
    if (!m_open)
        throw MDSError(u"Cannot perform this operation on a closed dataset"_s);
}

void TMemDataset::leaveRecord()
{
    requireOpen();
    Post();
}

int TMemDataset::RecordCount() const
{
    requireOpen();
    return m_count;
}

bool TMemDataset::accepts(int record)
{
    if (!Filtered || !OnFilterRecord)
        return true;
    // value() reads the record at m_current, so the filter sees the tested one. The old position
    // comes back on return, also when the filter throws.
    const QScopedValueRollback tested(m_current, record);
    return OnFilterRecord();
}

// Starts one step beside from, so First() passes -1 and Last() passes m_count. When no record is
// accepted, the position and both flags stay untouched.
bool TMemDataset::move(int from, int step)
{
    for (int record = from + step; record >= 0 && record < m_count; record += step) {
        if (accepts(record)) {
            m_current = record;
            m_bof = m_eof = false;
            return true;
        }
    }
    return false;
}

void TMemDataset::First()
{
    leaveRecord();
    m_eof = !move(-1, 1);
    // Set after move(), which clears both flags. If the filter accepts nothing, both end up true,
    // and a loop that runs until Eof() ends at once.
    m_bof = true;
}

void TMemDataset::Last()
{
    leaveRecord();
    m_bof = !move(m_count, -1);
    m_eof = true;
}

void TMemDataset::Next()
{
    leaveRecord();
    // Behind the last accepted record only the flag changes; the position stays on that record.
    if (!move(m_current, 1))
        m_eof = true;
}

void TMemDataset::Prior()
{
    leaveRecord();
    if (!move(m_current, -1))
        m_bof = true;
}

void TMemDataset::SetRecNo(int recNo)
{
    // Record 1 is bookmark 0. While a record is being edited the call is ignored, whereas
    // GotoBookmark() posts it first.
    if (m_state == State::Browse && BookmarkValid(recNo - 1))
        GotoBookmark(recNo - 1);
}

void TMemDataset::GotoBookmark(int bookmark)
{
    // Posting comes before the test, so that a record just appended can already be reached by its
    // bookmark.
    leaveRecord();
    if (!BookmarkValid(bookmark))
        throw MDSError(u"Bookmark %1 not found."_s.arg(bookmark));
    m_current = bookmark;
    m_bof = m_eof = false;
}

void TMemDataset::Append()
{
    leaveRecord();
    // With all null bits at 0, a new record starts with nulls in each field. m_current stays where
    // it was, so Cancel() leads back to the earlier record.
    m_record = QByteArray(m_layout.recordSize, '\0');
    m_state = State::Insert;
}

void TMemDataset::Edit()
{
    requireOpen();
    if (m_state != State::Browse)
        return;
    // Without a current record there is nothing to copy, so a new one is begun instead.
    if (m_current < 0)
        return Append();
    m_record = m_store.sliced(qsizetype(m_current) * m_layout.recordSize, m_layout.recordSize);
    m_state = State::Edit;
}

void TMemDataset::Post()
{
    requireOpen();
    if (m_state == State::Browse)
        return;
    if (m_state == State::Edit) {
        m_store.replace(qsizetype(m_current) * m_layout.recordSize, m_layout.recordSize, m_record);
    } else {
        // Tested before the store grows. After the throw the record is still open and can be
        // cancelled.
        if (m_store.size() + m_record.size() > MaxDataSize)
            throw MDSError(u"The dataset is too large"_s);
        m_store += m_record;
        // The new record gets the old count as its index: with 3 records m_current becomes 3 and
        // m_count 4.
        m_current = m_count++;
    }
    m_state = State::Browse;
    m_bof = m_eof = false;
    m_modified = true;
}

void TMemDataset::Cancel() { m_state = State::Browse; }

void TMemDataset::Delete()
{
    requireOpen();
    // A new record isn't in m_store yet, so dropping the edit is all it takes.
    if (m_state == State::Insert || m_current < 0)
        return Cancel();
    m_state = State::Browse;
    m_store.remove(qsizetype(m_current) * m_layout.recordSize, m_layout.recordSize);
    // The next record moves up into the freed place and becomes current. Deleting the last of 3
    // gives the smaller of 2 and 1, so 1; deleting the only one gives -1.
    m_current = qMin(m_current, --m_count - 1);
    m_bof = m_eof = m_count == 0;
    m_modified = true;
}

int TMemDataset::indexOf(QStringView field) const
{
    for (int i = 0; i < m_layout.fields.size(); ++i)
        if (field.compare(m_layout.fields[i].name, Qt::CaseInsensitive) == 0)
            return i;
    throw MDSError(u"Field '%1' not found"_s.arg(field));
}

QVariant TMemDataset::value(QStringView field) const
{
    const int index = indexOf(field);
    if (m_state == State::Browse && m_current < 0)
        return {};
    // While a record is open its values come from m_record, so they can be read before Post().
    const char *record = m_state != State::Browse ? m_record.constData()
                                                  : m_store.constData() + qsizetype(m_current) * m_layout.recordSize;
    // Field 10 has its bit in byte 1, at position 2.
    if (!(record[index / 8] >> index % 8 & 1))
        return {};
    const FieldDef &definition = m_layout.fields[index];
    return slotValue(
        definition.type, QByteArrayView(record + m_layout.offsets[index], slotWidth(definition.type, definition.size)));
}

void TMemDataset::setValue(QStringView field, const QVariant &value)
{
    const int index = indexOf(field);
    if (m_state == State::Browse)
        throw MDSError(u"Dataset not in edit or insert mode"_s);
    const FieldDef &definition = m_layout.fields[index];
    char *record = m_record.data();
    const char bit = char(1 << index % 8);
    if (isNull(definition.type, value)) {
        // The bytes of the old value stay in the slot; value() looks at the bit first and doesn't
        // reach them.
        record[index / 8] &= ~bit;
        return;
    }
    record[index / 8] |= bit;
    const QByteArray slot = slotBytes(definition.type, definition.size, value);
    std::copy(slot.cbegin(), slot.cend(), record + m_layout.offsets[index]);
}

QByteArray TMemDataset::SaveToStream(bool saveData) const
{
    QByteArray form;
    appendNumber<qint32>(form, DefinitionsMarker);
    appendNumber<qint32>(form, qint32(m_layout.fields.size()));
    // Takes the fields of the layout, not FieldDefs, since those may have been changed after the
    // records were laid out.
    for (const FieldDef &field : m_layout.fields) {
        const QByteArray name = toCodePage(field.name);
        appendNumber<qint32>(form, qint32(name.size()));
        form += name;
        appendNumber<qint32>(form, field.size);
        appendNumber<qint32>(form, field.type);
        appendNumber<qint32>(form, field.required);
    }
    if (saveData) {
        appendNumber<qint32>(form, DataMarker);
        appendNumber<qint32>(form, qint32(m_store.size()));
        // A record that is still open isn't part of this; it has to be posted first.
        form += m_store;
    }
    appendNumber<qint32>(form, EndMarker);
    return form;
}

namespace {

// Reads the parts of a form and tells where it is wrong.
class FormReader
{
public:
    explicit FormReader(const QByteArray &form)
        : m_reader(form)
        , m_size(form.size())
    {
    }

    void marker(Marker expected)
    {
        // Taken before reading, so that the message names the start of the marker.
        const qint64 at = position();
        const qint32 got = number();
        if (got != expected)
            throw MDSError(
                u"Wrong data stream marker at position %1. Got %2, expected %3"_s.arg(at).arg(got).arg(expected));
    }

    qint32 number()
    {
        const QByteArrayView read = bytes(sizeof(qint32));
        return numberIn<qint32>(read);
    }

    // Throws as soon as the form runs out, so the callers needn't check what they get.
    QByteArrayView bytes(qint64 count)
    {
        const qint64 at = position();
        const QByteArrayView read = m_reader.bytes(count);
        if (!m_reader.ok())
            throw MDSError(u"Error in data stream at position %1"_s.arg(at));
        return read;
    }

private:
    qint64 position() const { return m_size - m_reader.left(); }

    ByteReader m_reader;
    qint64 m_size;
};

}

void TMemDataset::LoadFromStream(const QByteArray &form)
{
    // Saves what has changed in the old dataset, and leaves it closed, as CreateTable() requires.
    Close();
    FormReader reader(form);
    reader.marker(DefinitionsMarker);
    QList<FieldDef> fields;
    for (qint32 left = reader.number(); left > 0; --left) {
        FieldDef field;
        field.name = fromCodePage(reader.bytes(reader.number()));
        field.size = reader.number();
        const qint32 type = reader.number();
        // A number beyond one byte becomes ftUnknown, which layoutOf() refuses. Otherwise 257
        // would be cut down to 1 and pass as another type.
        field.type = type == quint8(type) ? TFieldType(type) : ftUnknown;
        field.required = reader.number() != 0;
        fields.append(field);
    }
    const Layout layout = layoutOf(fields);
    reader.marker(DataMarker);
    const QByteArray store = reader.bytes(reader.number()).toByteArray();
    reader.marker(EndMarker);
    if (store.size() % layout.recordSize != 0)
        throw MDSError(u"The data isn't a whole number of records"_s);

    // All that can be wrong with the form has been found by now; up to here the old definitions
    // and records are still in place.
    FieldDefs = fields;
    CreateTable();
    m_store = store;
    m_count = int(store.size() / layout.recordSize);
    m_modified = false;
    show();
}

void TMemDataset::SaveToFile(const QString &fileName, bool saveData)
{
    if (fileName.isEmpty())
        throw MDSError(u"Filename must not be empty."_s);
    if (!writeFile(fileName, SaveToStream(saveData)))
        throw MDSError(u"Cannot write file \"%1\""_s.arg(fileName));
    // Only the full data in the dataset's own file counts as saved. A copy elsewhere, or the
    // definitions alone, leaves Close() with its work to do.
    if (saveData && fileName == FileName)
        m_modified = false;
}

void TMemDataset::LoadFromFile(const QString &fileName)
{
    const auto form = readFile(fileName);
    if (!form)
        throw MDSError(u"Cannot open file \"%1\""_s.arg(fileName));
    LoadFromStream(*form);
}

void TMemDataset::CopyFromDataset(const ParcelTable &source, bool copyData)
{
    // Closes the dataset without saving it, since CreateTable() throws on an open one.
    Clear();
    for (const ParcelTable::Column &column : source.columns())
        FieldDefs.append({ column.name, column.type, column.size });
    CreateTable();
    if (!copyData)
        return;
    // Append() needs an open dataset. FileName is left out of it, as reading that file would
    // replace the new definitions.
    show();
    for (const ParcelTable::Row row : source) {
        Append();
        for (int i = 0; i < source.columns().size(); ++i)
            setValue(source.columns()[i].name, row.value(i));
        Post();
    }
}
