/*
 * Writes rows as a workbook of one sheet and wraps it into the compound file that holds such
 * workbooks. Cells, styles and texts become records, which workbook joins into one stream;
 * compoundFile pads that stream and adds the head, the directory and the sector tables. The cells
 * are made first although they stand last, because making them fills the shared Texts. The widths
 * of the numbers handed to Bytes are part of the format, so the casts can't be dropped.
 */
#include "platform/reports/Sheet.h"

#include <QDataStream>
#include <QIODevice>

using namespace Qt::StringLiterals;

// The format of Excel 97, which the portals of tax and insurance offices still ask for: records of a number, a length
// and up to 8224 bytes, in a file that is a small file system of its own.

namespace {

// Marks in the sector table; unused also fills directory links and list places that point at
// nothing.
constexpr quint32 endOfChain = 0xFFFFFFFE, unused = 0xFFFFFFFF;
constexpr int sector = 512;
// Counts the content alone, without the four bytes of number and length before it.
constexpr int longestRecord = 8224;
// Positions in the list that styles writes: 15 base styles take 0 to 14, then come the plain cell,
// the title and one for each column. A change of order there must be made here too.
constexpr quint16 firstCellStyle = 15, titleStyle = 16, firstColumnStyle = 17;

// Collects numbers as little-endian bytes. The type of each argument decides how many bytes it
// takes: a quint16 two, a plain int four.
class Bytes
{
public:
    template <class... Numbers> Bytes &put(Numbers... numbers)
    {
        (m_stream << ... << numbers);
        return *this;
    }
    Bytes &put(const QByteArray &raw)
    {
        // Written raw, as the stream's own operator for byte arrays would put a length before the
        // content.
        m_stream.writeRawData(raw.constData(), int(raw.size()));
        return *this;
    }
    // A text with its length before it, as a number of this size.
    template <class Length> Bytes &text(const QString &text)
    {
        // The length counts UTF-16 units, not bytes, and must fit into Length. The 1 says that two
        // bytes follow for each.
        put(Length(text.size()), quint8(1));
        for (const QChar each : text)
            put(each.unicode());
        return *this;
    }
    qsizetype size() const { return m_bytes.size(); }
    // Refers to the object's own bytes, so it is good for passing on a temporary within one
    // expression, not for keeping the reference.
    operator const QByteArray &() const { return m_bytes; }

    Bytes() { m_stream.setByteOrder(QDataStream::LittleEndian); }

private:
    // Must stand before the stream, which is built with its address.
    QByteArray m_bytes;
    QDataStream m_stream{ &m_bytes, QIODevice::WriteOnly };
};

// The length is 16 bits, so content that may grow long has to be divided beforehand, as Texts
// does.
QByteArray record(quint16 number, const QByteArray &content = {})
{
    return Bytes().put(number, quint16(content.size())).put(content);
}

QByteArray beginning(quint16 kind)
{
    return record(0x0809, Bytes().put(quint16(0x0600), kind, quint16(0x0DBB), quint16(0x07CC), quint32(0), quint32(6)));
}

// Every text once; cells point at it.
class Texts
{
public:
    // Returns the text's position in the table: A, B, A give 0, 1, 0. The table begins with both
    // counts, here 3 uses and 2 texts, so repeated ones are counted as well.
    quint32 add(const QString &text)
    {
        ++m_uses;
        const auto known = m_numbers.constFind(text);
        if (known != m_numbers.constEnd())
            return *known;
        m_texts.append(text);
        return *m_numbers.insert(text, quint32(m_texts.size() - 1));
    }

    // A text that goes on in the next record repeats its kind there.
    QByteArray records() const
    {
        QByteArray all;
        quint16 number = 0x00FC;
        auto content = std::make_unique<Bytes>();
        // The first record gets the table's own number and, through the exchange, all later ones
        // that of a continuation.
        const auto next = [&] {
            all += record(std::exchange(number, quint16(0x003C)), *content);
            content = std::make_unique<Bytes>();
        };
        content->put(m_uses, quint32(m_texts.size()));
        for (const QString &text : m_texts) {
            // Length, kind and first letter stay together: at 8219 bytes they still fit, at 8220 a
            // new record begins.
            if (content->size() + 5 > longestRecord)
                next();
            content->put(quint16(text.size()), quint8(1));
            for (const QChar each : text) {
                // A letter's two bytes are never divided between records.
                if (content->size() + 2 > longestRecord) {
                    next();
                    content->put(quint8(1));
                }
                content->put(each.unicode());
            }
        }
        // Writes what is left; without any texts this is a table with two zero counts.
        next();
        return all;
    }

private:
    QStringList m_texts;
    QHash<QString, quint32> m_numbers;
    quint32 m_uses = 0;
};

QByteArray font(bool isBold)
{
    return record(0x0031,
        Bytes()
            .put(quint16(220), quint16(0), quint16(0x7FFF), quint16(isBold ? 700 : 400), quint16(0), quint8(0),
                quint8(0), quint8(0x86), quint8(0))
            .text<quint8>(u"宋体"_s));
}

// Font and format are numbers of records written before; isCell tells a cell's look from the base
// styles that cells build on.
QByteArray style(quint16 font, quint16 format, bool isCell)
{
    const quint16 kind = isCell ? 0x0001 : 0xFFF5;
    return record(0x00E0,
        Bytes().put(font, format, kind, quint8(0x20), quint8(0), quint8(0), quint8(0xF8), quint32(0), quint32(0),
            quint16(0x20C0)));
}

QByteArray styles(const RowSource &rows)
{
    constexpr quint16 boldFont = 5, textFormat = 49; // there is no font 4
    // Formats are collected apart from the styles, because they must stand before them in the
    // stream.
    QByteArray formats, all;
    quint16 nextFormat = 164;
    for (int i = 0; i < firstCellStyle; ++i)
        all += style(0, 0, false);
    all += style(0, 0, true) + style(boldFont, textFormat, true);
    for (const RowSource::Column &column : rows.columns) {
        // Columns that aren't numbers get the text format, so a code with leading zeros stays as
        // it is.
        quint16 format = column.isNumber() ? 0 : textFormat;
        if (column.isNumber() && !column.format.isEmpty()) {
            // Own formats count up from 164 in the order of the columns, and the style just below
            // refers to the same number.
            format = nextFormat++;
            formats += record(0x041E, Bytes().put(format).text<quint16>(column.format));
        }
        all += style(0, format, true);
    }
    const QByteArray normal = record(0x0293, Bytes().put(quint16(0x8000), quint8(0), quint8(0xFF)));
    // The bold font is the fifth record but is addressed as 5, since the count skips 4; with fewer
    // plain ones before it, titles would point at the wrong font.
    return font(false) + font(false) + font(false) + font(false) + font(true) + formats + all + normal;
}

// The first row stays when the others are scrolled.
QByteArray window()
{
    return record(0x023E,
               Bytes().put(quint16(0x07BE), quint16(0), quint16(0), quint32(0x40), quint16(0), quint16(0), quint32(0)))
        + record(0x0041, Bytes().put(quint16(0), quint16(1), quint16(1), quint16(0), quint8(2), quint8(0)));
}

QByteArray sheet(const RowSource &rows, Texts &texts, const OnStep &onStep)
{
    QByteArray cells;
    // Widths are in 256ths of a letter: 12 letters give 3072. Each column also gets its style here
    // for cells without a value.
    for (int column = 0; column < rows.columns.size(); ++column)
        cells += record(0x007D,
            Bytes().put(quint16(column), quint16(column), quint16(lettersOf(rows, column) * 256),
                quint16(firstColumnStyle + column), quint16(0), quint16(0)));
    cells += record(0x0200,
        Bytes().put(quint32(0), quint32(rows.count() + 2), quint16(0), quint16(rows.columns.size()), quint16(0)));
    // The row is stored in 16 bits, so 65536 rows are the most that can be numbered.
    eachCell(rows, 65536, onStep, [&](const SheetCell &cell) {
        const quint16 look = cell.isTitle ? titleStyle : quint16(firstColumnStyle + cell.column);
        Bytes content;
        content.put(quint16(cell.row), quint16(cell.column), look);
        // A double becomes a number that can be reckoned with; any other type, whole numbers
        // included, is stored as text.
        if (cell.value.typeId() == QMetaType::Double)
            cells += record(0x0203, content.put(cell.value.toDouble()));
        else
            cells += record(0x00FD, content.put(texts.add(cell.value.toString())));
    });
    return beginning(0x0010) + cells + window() + record(0x000A);
}

QByteArray workbook(const RowSource &rows, const QString &title, const OnStep &onStep)
{
    Texts texts;
    // Must run before texts.records(), or the table would be written empty.
    const QByteArray cells = sheet(rows, texts, onStep);
    const QByteArray before = beginning(0x0005) + record(0x0042, Bytes().put(quint16(0x04B0)))
        + record(0x003D,
            Bytes().put(quint16(0), quint16(0), quint16(0x3A5C), quint16(0x23BE), quint16(0x38), quint16(0), quint16(0),
                quint16(1), quint16(600)))
        + styles(rows);
    const QByteArray after = texts.records() + record(0x000A);
    // Tells where the sheet begins in the stream. Its length doesn't depend on the place, so a
    // first one with 0 serves to measure it.
    const auto directory
        = [&](quint32 place) { return record(0x0085, Bytes().put(place, quint16(0)).text<quint8>(sheetName(title))); };
    // With 2000 bytes before, 30 for this record and 500 after it, the sheet begins at 2530.
    const qsizetype place = before.size() + directory(0).size() + after.size();
    return before + directory(quint32(place)) + after + cells;
}

// Gives exactly 128 bytes, so four entries fill a sector. The name may have up to 31 letters, as
// its 64 bytes include a closing zero, which the stored length counts too: "Workbook" gives 18.
QByteArray entry(const QString &name, quint8 kind, quint32 child, quint32 start, quint32 size)
{
    Bytes letters;
    for (const QChar each : name)
        letters.put(each.unicode());
    return Bytes()
        .put(QByteArray(letters).leftJustified(64, '\0'))
        .put(quint16(2 * name.size() + 2), kind, quint8(1), unused, unused, child)
        .put(QByteArray(36, '\0'))
        .put(start, size, quint32(0));
}

// One stream in the file system: its sectors, the directory, then the table that says which sector follows which, and
// the list of that table's own sectors, which begins in the head.
QByteArray compoundFile(QByteArray stream)
{
    // The head has room for 109 numbers of table sectors. A table sector holds 128 entries of four
    // bytes, a list sector 127 and the link to the next.
    constexpr int inHead = 109, inTable = 128, inList = 127;
    // Filled up to whole sectors, 5000 bytes to 5120, and to at least 4096, because shorter
    // streams would have to be stored in another way.
    stream.resize(std::max<qsizetype>((stream.size() + sector - 1) / sector * sector, 4096), '\0');
    const int data = int(stream.size() / sector);
    int tables = 1, lists = 0;
    // The table also describes the directory, itself and its lists, so each added sector may call
    // for another. With 127 data sectors one table is too small for 129 entries, and two are
    // enough.
    while (tables * inTable < data + 1 + tables + lists) {
        ++tables;
        lists = std::max(0, tables - inHead + inList - 1) / inList;
    }
    // Sectors count from 0 after the head: stream, directory at number data, tables, lists. The
    // writing below must keep this order.
    const int firstTable = data + 1, firstList = firstTable + tables;

    Bytes table;
    for (int i = 0; i < tables * inTable; ++i) {
        // Each sector of the stream names the next; its last one and the directory end their
        // chains.
        if (i < data - 1)
            table.put(quint32(i + 1));
        else if (i <= data)
            table.put(endOfChain);
        else
            table.put(i < firstList ? 0xFFFFFFFD : i < firstList + lists ? 0xFFFFFFFC : unused);
    }
    const auto tableSector = [&](int i) { return i < tables ? quint32(firstTable + i) : unused; };

    Bytes file;
    file.put(QByteArray::fromHex("D0CF11E0A1B11AE1") + QByteArray(16, '\0'))
        .put(quint16(0x3E), quint16(3), quint16(0xFFFE), quint16(9), quint16(6), quint16(0), quint32(0), quint32(0))
        .put(quint32(tables), quint32(data), quint32(0), quint32(4096), endOfChain, quint32(0))
        .put(lists == 0 ? endOfChain : quint32(firstList), quint32(lists));
    for (int i = 0; i < inHead; ++i)
        file.put(tableSector(i));
    file.put(stream)
        .put(entry(u"Root Entry"_s, 5, 1, endOfChain, 0))
        .put(entry(u"Workbook"_s, 2, unused, 0, quint32(stream.size())))
        .put(entry({}, 0, unused, 0, 0) + entry({}, 0, unused, 0, 0))
        .put(QByteArray(table));
    // The places continue after the 109 in the head, and each list sector ends with the number of
    // the next.
    for (int list = 0; list < lists; ++list) {
        for (int i = 0; i < inList; ++i)
            file.put(tableSector(inHead + list * inList + i));
        file.put(list + 1 < lists ? quint32(firstList + list + 1) : endOfChain);
    }
    return file;
}

} // namespace

QByteArray oldExcelFile(const RowSource &rows, const QString &title, const OnStep &onStep)
{
    return compoundFile(workbook(rows, title, onStep));
}
