/*
 * Edits the columns of a table by moving the left and right ends of the items in it; no list of
 * columns is kept. Each change finds the bands of the section, reads the edges from the data cells
 * and puts the ends in all these bands through the same mapping, so that titles, rows and sums
 * stay in line. Inserting and resizing end by squeezing the table to the paper. Without a titles
 * band there is no table, and no column changes.
 */
#include "platform/reports/TableColumns.h"

#include "platform/reports/ListTemplate.h"

namespace {

using Kind = ReportBand::Kind;

// Not QRect::right(), which is one less: a cell at 0 with a width of 1200 ends at 1200, exactly
// where the next one begins.
int rightOf(const ReportItem &item) { return item.box.x() + item.box.width(); }

// Moves the left and right ends of everything in the table.
template <class Left, class Right>
void moveEdges(ReportTemplate &design, int band, const Left &left, const Right &right)
{
    for (const int each : tableBands(design, band))
        for (ReportItem &item : design.bands[each].items) {
            const int from = left(item.box.x()), to = right(rightOf(item));
            item.box = QRect(from, item.box.y(), to - from, item.box.height());
        }
}

void fitToPaper(ReportTemplate &design, int band)
{
    const QList<int> edges = columnEdges(design, band);
    const int room = design.printableWidth(), right = edges.isEmpty() ? 0 : edges.last();
    if (right <= room)
        return;
    // The product can pass the range of int, hence qint64. With `right` at 20000 and 19000 of
    // room, an edge at 10000 goes to 9500.
    const auto squeezed = [=](int x) { return int(qint64(x) * room / right); };
    moveEdges(design, band, squeezed, squeezed);
}

// The edges of the column that begins at or holds `left`.
std::pair<int, int> columnAt(const QList<int> &edges, int left)
{
    // With edges 0, 1200 and 5000, a `left` of 1200 gives 1200 to 5000; from 5000 on it gives the
    // empty column 0 to 0.
    for (qsizetype i = 1; i < edges.size(); ++i)
        if (left < edges.at(i))
            return { edges.at(i - 1), edges.at(i) };
    return { 0, 0 };
}

} // namespace

QList<int> sectionBands(const ReportTemplate &design, int band)
{
    // An index outside the list counts as a page head, which none of the loops below steps over,
    // so they stop at both ends.
    const auto kindOf = [&](int at) { return design.bands.value(at, { .kind = Kind::PageHead }).kind; };
    int data = band;
    while (kindOf(data) == Kind::Titles || kindOf(data) == Kind::Group)
        ++data;
    while (kindOf(data) == Kind::GroupEnd || kindOf(data) == Kind::Totals)
        --data;
    if (kindOf(data) != Kind::Data)
        return {};

    QList<int> bands{ data };
    while (kindOf(bands.first() - 1) == Kind::Titles || kindOf(bands.first() - 1) == Kind::Group)
        bands.prepend(bands.first() - 1);
    while (kindOf(bands.last() + 1) == Kind::GroupEnd || kindOf(bands.last() + 1) == Kind::Totals)
        bands.append(bands.last() + 1);
    return bands;
}

QList<int> tableBands(const ReportTemplate &design, int band)
{
    const QList<int> bands = sectionBands(design, band);
    const bool hasTitles = std::ranges::any_of(bands, [&](int at) { return design.bands.at(at).kind == Kind::Titles; });
    return hasTitles ? bands : QList<int>();
}

QList<int> columnEdges(const ReportTemplate &design, int band)
{
    QList<int> edges;
    for (const int each : tableBands(design, band))
        if (design.bands.at(each).kind == Kind::Data)
            for (const ReportItem &item : design.bands.at(each).items)
                edges << item.box.x() << rightOf(item);
    // std::unique drops only equal neighbours, so sorting comes first. Cells 0 to 1200 and 1200 to
    // 5000 leave 0, 1200, 5000.
    std::ranges::sort(edges);
    edges.erase(std::unique(edges.begin(), edges.end()), edges.end());
    return edges;
}

void insertColumn(ReportTemplate &design, int band, int at, const RowSource::Column &column, int width)
{
    const QList<int> bands = tableBands(design, band);
    // A left end at `at` moves but a right end there stays: the cell before keeps its width, the
    // one after moves on, and a label across the edge gets wider.
    moveEdges(
        design, band, [=](int x) { return x >= at ? x + width : x; }, [=](int x) { return x > at ? x + width : x; });
    for (const int each : bands) {
        ReportBand &made = design.bands[each];
        const QRect box(at, 0, width, made.height);
        if (made.kind == Kind::Data || made.kind == Kind::Titles) {
            // As its neighbours look.
            ReportItem item = made.kind == Kind::Data ? cellOf(column, box) : titleOf(column.shownName(), box);
            if (!made.items.isEmpty()) {
                const ReportItem &neighbour = made.items.last();
                // setTop() keeps the bottom and so changes the height, which is therefore set
                // after it.
                item.box.setTop(neighbour.box.y());
                item.box.setHeight(neighbour.box.height());
                item.font = neighbour.font;
                item.size = neighbour.size;
                item.fill = neighbour.fill;
                item.frame = neighbour.frame;
                item.lineWidth = neighbour.lineWidth;
            }
            made.items.append(item);
        } else if (std::ranges::none_of(made.items,
                       [&](const ReportItem &item) { return item.box.x() < at + width && rightOf(item) > at; })
            && !made.items.isEmpty()) {
            // Groups and sums get an empty cell only where nothing, such as a widened label,
            // covers the gap already.
            ReportItem empty = made.items.last();
            empty.text.clear();
            empty.box.moveLeft(at);
            empty.box.setWidth(width);
            made.items.append(empty);
        }
    }
    fitToPaper(design, band);
}

void removeColumn(ReportTemplate &design, int band, int left)
{
    const auto [from, to] = columnAt(columnEdges(design, band), left);
    for (const int each : tableBands(design, band))
        design.bands[each].items.removeIf(
            [from = from, to = to](const ReportItem &item) { return item.box.x() >= from && rightOf(item) <= to; });
    // Ends behind the column move up by its width, ends inside it fall on its left edge. Without
    // 1200 to 5000, 6000 becomes 2200 and 3000 becomes 1200.
    const auto closed = [from = from, to = to](int x) { return x >= to ? x - (to - from) : std::min(x, from); };
    moveEdges(design, band, closed, closed);
}

void resizeColumn(ReportTemplate &design, int band, int left, int width)
{
    const auto [from, to] = columnAt(columnEdges(design, band), left);
    // A column keeps at least 3 mm here; fitToPaper() may still make it narrower.
    const int end = from + std::max(width, 300);
    const auto moved = [to = to, end](int x) { return x >= to ? x + end - to : std::min(x, end); };
    moveEdges(design, band, moved, moved);
    fitToPaper(design, band);
}

void moveColumn(ReportTemplate &design, int band, int left, bool toTheRight)
{
    const QList<int> edges = columnEdges(design, band);
    // `at` is the left one of the two columns that change places. The outermost column has no
    // partner on its outer side and stays.
    const qsizetype at = edges.indexOf(columnAt(edges, left).first) + (toTheRight ? 0 : -1);
    if (at < 0 || at + 2 >= edges.size())
        return;
    const int first = edges.at(at), middle = edges.at(at + 1), last = edges.at(at + 2);
    for (const int each : tableBands(design, band))
        for (ReportItem &item : design.bands[each].items)
            if (item.box.x() >= first && rightOf(item) <= middle)
                item.box.translate(last - middle, 0);
            else if (item.box.x() >= middle && rightOf(item) <= last)
                item.box.translate(first - middle, 0);
            else if (item.box.x() < first && rightOf(item) > first && rightOf(item) <= last)
                item.box.setWidth(first - item.box.x()); // a label that reached below them
}

void resizeBand(ReportBand &band, int height)
{
    // Compares with the old height, so the band itself must change last.
    for (ReportItem &item : band.items)
        if (item.box.y() == 0 && item.box.height() == band.height)
            item.box.setHeight(height);
    band.height = height;
}
