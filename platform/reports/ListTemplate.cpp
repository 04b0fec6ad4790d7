/*
 * Builds a printable template from rows and their columns, without anything having been drawn by
 * hand. The width estimates feed arrange, which turns the paper, drops columns or breaks a row
 * into several lines, and picks the letter size. listTemplate then turns the resulting places into
 * bands of titles, data and totals with the same x and width, so the three stay aligned. Lengths
 * are hundredths of a millimetre, letter sizes are points. arrange changes the design it is given,
 * so whatever depends on the width of the paper must be read after it.
 */
#include "platform/reports/ListTemplate.h"

#include "platform/data/Format.h"
#include "platform/data/Rounding.h"
#include "platform/reports/BandPrinter.h"

#include <QFontMetricsF>
#include <QRegularExpression>

#include <cmath>
#include <numeric>

using namespace Qt::StringLiterals;

namespace {

constexpr double letterSize = 9, leastSize = 7; // points; smaller ones can't be read
constexpr int half = 160; // width of a narrow letter in this size; Chinese ones take two
const QColor titleColour(0xEE, 0xEE, 0xEE);

// Counts in narrow letters: "AB单号" gives 1 + 1 + 2 + 2 = 6.
int lettersOf(const QString &text)
{
    return std::accumulate(
        text.begin(), text.end(), 0, [](int sum, QChar each) { return sum + (each.unicode() < 0x2E80 ? 1 : 2); });
}

QString footerText(const RowSource::Column &column)
{
    // The outer brackets go, but a name that needs quotes keeps them, so it can stand inside the
    // function's parentheses.
    const QString name = columnText(column).mid(1).chopped(1);
    switch (column.footer) {
    case RowSource::Footer::None:
        return {};
    case RowSource::Footer::Count:
        return u"共 [计数()] 条"_s;
    case RowSource::Footer::Sum:
        return u"[合计(%1)]"_s.arg(name);
    case RowSource::Footer::Average:
        return u"[平均(%1)]"_s.arg(name);
    case RowSource::Footer::Least:
        return u"[最小(%1)]"_s.arg(name);
    case RowSource::Footer::Greatest:
        return u"[最大(%1)]"_s.arg(name);
    }
    return {};
}

// In the smallest letters: what can't be parted between two lines must fit into the width of its column.
int leastWidth(const RowSource &rows, int column)
{
    ReportTemplate small;
    small.size = leastSize;
    const QFontMetricsF letters(fontOf(small, {}));
    // Measured with real Chinese text: six letters are enough for a text that can be parted, two
    // are the least for any column.
    const double six = letters.horizontalAdvance(u"六个字这么宽"_s);
    double width = six / 3;
    const auto measure = [&](const QString &text) {
        const bool mayPart = std::ranges::any_of(text, [](QChar sign) { return sign.isSpace() || sign >= u'\u2E80'; });
        // A text without a space or Chinese letter can't be parted and may ask for up to 24
        // Chinese letters; the cap keeps one long code from taking the whole paper.
        width = std::max(width, std::min(letters.horizontalAdvance(text), mayPart ? six : 4 * six));
    };
    const RowSource::Column &each = rows.columns.at(column);
    // Half of a part, rounded up, is measured, which lets a title run over two lines: of five
    // letters, three count.
    for (const QString &part : each.shownName().split(u' ')) // a group and its column stand below each other
        measure(part.first((part.size() + 1) / 2));
    if (each.isNumber()) {
        // The extremes stand for all numbers, so just two are formatted. Both begin at 0, so 0 is
        // measured too when all values are positive.
        double least = 0, greatest = 0;
        for (int row = 0; row < rows.count(); ++row) {
            const double value = rows.value(row, column).toDouble();
            least = std::min(least, value);
            greatest = std::max(greatest, value);
        }
        measure(formatted(least, each.format));
        measure(formatted(greatest, each.format));
    } else {
        for (int row = 0; row < std::min(rows.count(), 1000); ++row)
            measure(formatted(rows.value(row, column), each.format));
    }
    // A sum can be wider than any value above it.
    if (each.footer != RowSource::Footer::None)
        measure(formatted(rows.footer(column), each.format));
    return int(std::ceil(width)) + 2 * textMargin;
}

// Without any rows a column doesn't count as empty, so an empty list still prints all its titles.
bool isEmpty(const RowSource &rows, int column)
{
    for (int row = 0; row < rows.count(); ++row)
        if (!rows.value(row, column).toString().trimmed().isEmpty())
            return false;
    return rows.count() > 0;
}

// x counts from the left margin, not from the edge of the paper.
struct Place
{
    int column; // -1: the number of the row
    int line; // of several that a row takes
    int x, width;
};

// Where the columns stand so that everything can be read: the paper lies down when they would get too narrow, then
// those without any value are left out, and what still has no room goes on in a second line.
QList<Place> arrange(const RowSource &rows, ReportTemplate &design)
{
    struct Column
    {
        int column, wanted, least;
    };
    // The number of the row comes first and stays there; the code below relies on index 0 being
    // this column.
    QList<Column> columns{ { -1, 1000, 900 } };
    // Columns that hold a row number themselves are skipped, as the list already has one at its
    // left.
    for (int column = 0; column < rows.columns.size(); ++column)
        if (const QString name = rows.columns.at(column).shownName(); name != u"行号" && name != u"序号")
            columns.append({ column, columnWidth(rows, column), leastWidth(rows, column) });
    const auto sum = [](const QList<Column> &columns, int Column::*width) {
        return std::accumulate(
            columns.cbegin(), columns.cend(), 0, [width](int sum, const Column &each) { return sum + each.*width; });
    };
    // A quarter too much is still accepted upright: with 19000 to print on, the paper turns when
    // the columns want more than 23750.
    if (sum(columns, &Column::wanted) > design.printableWidth() * 5 / 4)
        design.paper.transpose();
    // Read after the turn, as the width may just have changed.
    const int across = design.printableWidth();
    // The test for -1 comes first, since the number of the row has no column to look into.
    if (sum(columns, &Column::least) > across)
        columns.removeIf([&rows](const Column &each) { return each.column >= 0 && isEmpty(rows, each.column); });

    // Several lines are one table, the number of the row at its left: a column is as wide as the widest that stands
    // there.
    for (qsizetype lines = 1;; ++lines) {
        // Columns without the row number, divided by the lines and rounded up: 7 in 2 lines give 4
        // and 3.
        const qsizetype inLine = (columns.size() - 1 + lines - 1) / lines;
        QList<Column> table = columns.first(inLine + 1);
        // Maps a column to its place in the first line: with 4 in a line, column 6 stands below
        // column 2, as 1 + 5 % 4 = 2.
        const auto placeOf = [inLine](qsizetype i) { return i == 0 ? 0 : 1 + (i - 1) % inLine; };
        for (qsizetype i = 1; i < columns.size(); ++i) {
            Column &there = table[placeOf(i)];
            there.least = std::max(there.least, columns.at(i).least);
            there.wanted = std::max(there.wanted, columns.at(i).wanted);
        }
        const int least = sum(table, &Column::least), wanted = sum(table, &Column::wanted);
        // With one column in a line nothing is gained by more lines, so the loop ends there even
        // if the width is too small.
        if (least > across && inLine > 1)
            continue;
        QList<int> edges{ 0 };
        // Each gets its least width and a part of the rest. With 9000 left and 18000 wanted in
        // all, a column that wants 3600 gets 1800 more. The product is taken in 64 bits so it
        // can't overflow.
        for (const Column &each : std::as_const(table)) // what is left is shared as in the window
            edges += edges.last() + each.least + int(qint64(across - least) * each.wanted / wanted);
        // The divisions drop fractions; the last edge is set outright so the table ends exactly at
        // the margin.
        edges.last() = across;

        QList<Place> places;
        // The row number gets a place in each line, so its frame can run down the whole row.
        for (int line = 0; line < lines; ++line)
            places += { -1, line, 0, edges.at(1) };
        for (qsizetype i = 1; i < columns.size(); ++i) {
            const int left = edges.at(placeOf(i));
            // The last column takes what is left of its line, or a gap would remain when the
            // columns don't fill it.
            const int right = i + 1 == columns.size() ? across : edges.at(placeOf(i) + 1);
            places += { columns.at(i).column, int((i - 1) / inLine), left, right - left };
        }
        // A fifth more than what would fit is allowed. With 19000 across and 27000 wanted this
        // gives 7.6, rounded down to 7.5 points.
        const double fitting = letterSize * across / wanted * 1.2;
        design.size = std::clamp(std::floor(fitting * 2) / 2, leastSize, letterSize); // 7.5, 8, 8.5
        return places;
    }
}

} // namespace

ReportTemplate listTemplate(
    const QString &title, const RowSource &all, const QString &name, const QString &note, const QString &shop)
{
    const RowSource rows = all.listed();
    ReportTemplate design;
    design.title = title;
    const QList<Place> places = arrange(rows, design);
    const int across = design.printableWidth(), lines = places.last().line + 1;

    // The height begins with 200 that stay free below the texts; say subtracts them again to find
    // where the next text starts. With a shop, its box begins at 0 and the title's at 600.
    ReportBand head{ .kind = ReportBand::Kind::Head, .height = 200 };
    const auto say = [&](const QString &text, double size, int height) {
        head.items.append({ .box = { 0, head.height - 200, across, height },
            .text = text,
            .size = size,
            .across = Qt::AlignHCenter });
        head.height += height;
    };
    if (!shop.isEmpty())
        say(shop, 11, 600);
    // Title and note are made literal, while the shop goes in unchanged and may hold expressions.
    say(literal(title), 16, 1000);
    if (!note.isEmpty()) {
        head.items.append({ .box = { 0, head.height, across, 500 }, .text = literal(note), .grows = true });
        head.height += 600;
    }
    constexpr int titleHeight = 650, rowHeight = 550, totalHeight = 600;
    ReportBand titles{ .kind = ReportBand::Kind::Titles, .height = titleHeight * lines };
    ReportBand data{ .kind = ReportBand::Kind::Data, .height = rowHeight * lines, .rows = name };
    ReportBand totals{ .kind = ReportBand::Kind::Totals, .height = totalHeight * lines };
    ReportBand foot{ .kind = ReportBand::Kind::PageFoot, .height = 700 };

    for (const Place &place : places) {
        const auto box = [&place](int height) { return QRect(place.x, place.line * height, place.width, height); };
        if (place.column < 0) {
            // The boxes of the row number look like one tall cell: text in the first, a top edge
            // on the first, a bottom edge on the last, and sides on all.
            const bool isFirst = place.line == 0;
            Qt::Edges frame = Qt::LeftEdge | Qt::RightEdge;
            frame.setFlag(Qt::TopEdge, isFirst);
            frame.setFlag(Qt::BottomEdge, place.line == lines - 1);
            const auto middle = [&](const QRect &box, const QString &text) {
                return ReportItem{
                    .box = box, .text = isFirst ? text : QString(), .across = Qt::AlignHCenter, .frame = frame
                };
            };
            titles.items.append(middle(box(titleHeight), u"序号"_s));
            titles.items.last().fill = titleColour;
            data.items.append(middle(box(rowHeight), u"[行号]"_s));
            totals.items.append(middle(box(totalHeight), u"合计"_s));
            continue;
        }
        const RowSource::Column &column = rows.columns.at(place.column);
        // A space in the shown name parts the group from the column, so each gets its own line.
        titles.items.append(titleOf(QString(column.shownName()).replace(u' ', u'\n'), box(titleHeight)));
        titles.items.last().grows = true;
        data.items.append(cellOf(column, box(rowHeight)));
        // Taken from the data cell so that the footer has the same format and alignment as the
        // values above it.
        ReportItem footer = cellOf(column, box(totalHeight));
        footer.text = footerText(column);
        footer.grows = false;
        totals.items.append(footer);
    }
    const QStringList whose{ shop, literal(title), u"打印时间：[打印日期] [打印时间]"_s }; // a page may lie alone
    // Trimming removes the wide space that an empty shop would leave at the front.
    foot.items.append({ .box = { 0, 200, across * 4 / 5, 450 }, .text = whose.join(u"　"_s).trimmed() });
    // The rest is found by subtraction, so both boxes together are exactly as wide as the table.
    foot.items.append({ .box = { across * 4 / 5, 200, across - across * 4 / 5, 450 },
        .text = u"第 [页码] 页 共 [总页数] 页"_s,
        .across = Qt::AlignRight });

    design.bands = { head, titles, data };
    if (std::ranges::any_of(rows.columns, [](const auto &column) { return column.footer != RowSource::Footer::None; }))
        design.bands.append(totals);
    design.bands.append(foot);
    return design;
}

RowSource withEqualDecimals(RowSource rows)
{
    // Captures the decimals a format always shows and those it shows when needed.
    static const QRegularExpression decimals(u"\\.(0*)(#*)"_s);
    for (int column = 0; column < rows.columns.size(); ++column) {
        RowSource::Column &each = rows.columns[column];
        if (each.kind != Rows::Kind::Number)
            continue;
        // Without a format, up to five decimals are considered.
        if (each.format.isEmpty())
            each.format = u"0.#####"_s;
        const QRegularExpressionMatch places = decimals.match(each.format);
        // A format without a decimal point gives 0 for both, so its rows aren't read and the
        // format stays as it is.
        int needed = int(places.capturedLength(1));
        const int most = needed + int(places.capturedLength(2));
        for (int row = 0; row < rows.count() && needed < most; ++row) {
            const double value = rows.value(row, column).toDouble();
            // Decimals are added until rounding to fewer gives the same as rounding to the most
            // allowed. With "0.#####", 1.5 raises needed to 1 and 2.25 to 2, which makes "0.00".
            while (needed < most && rounded(value, needed) != rounded(value, most))
                ++needed;
        }
        // When no decimals are needed the point goes too.
        each.format.replace(decimals, needed > 0 ? u'.' + QString(needed, u'0') : QString());
    }
    return rows;
}

int columnWidth(const RowSource &rows, int column)
{
    const RowSource::Column &each = rows.columns.at(column);
    // Grid widths are pixels at 96 to the inch: 120 become 3175.
    if (each.width > 0)
        return each.width * 2540 / 96;
    // Otherwise the title and the first 100 rows decide, within 4 to 40 letters; 10 letters give
    // 1850.
    int letters = lettersOf(each.shownName());
    for (int row = 0; row < std::min(rows.count(), 100); ++row)
        letters = std::max(letters, lettersOf(formatted(rows.value(row, column), each.format)));
    return std::clamp(letters, 4, 40) * half + 250;
}

// A name of letters, digits and underscores that doesn't begin with a digit stands bare, any other
// in quotes: [数量], but ["2月"]. The name must not be empty, as its first letter is read.
QString columnText(const RowSource::Column &column)
{
    const bool isPlain
        = std::ranges::all_of(column.name, [](QChar each) { return each.isLetterOrNumber() || each == u'_'; });
    return isPlain && !column.name.at(0).isDigit() ? u"[%1]"_s.arg(column.name) : u"[\"%1\"]"_s.arg(column.name);
}

// Numbers stand at the right and keep their height, while texts stand at the left and may grow.
ReportItem cellOf(const RowSource::Column &column, const QRect &box)
{
    return { .box = box,
        .text = columnText(column),
        .format = column.format,
        .across = column.isNumber() ? Qt::AlignRight : Qt::AlignLeft,
        .frame = allSides,
        .grows = !column.isNumber() };
}

ReportItem titleOf(const QString &title, const QRect &box)
{
    return { .box = box, .text = literal(title), .fill = titleColour, .across = Qt::AlignHCenter, .frame = allSides };
}

// A doubled bracket stands for a single one that opens no expression.
QString literal(QString text) { return text.replace(u'[', u"[["_s); }
