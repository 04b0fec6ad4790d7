#include "platform/reports/ListTemplate.h"

#include "platform/data/Format.h"

#include <numeric>

using namespace Qt::StringLiterals;

namespace {

constexpr double letterSize = 9, leastSize = 7; // points; smaller ones can't be read
constexpr int half = 160; // width of a narrow letter in this size; Chinese ones take two
constexpr int capital = 185; // of those in numbers of documents

int lettersOf(const QString &text)
{
    return std::accumulate(
        text.begin(), text.end(), 0, [](int sum, QChar each) { return sum + (each.unicode() < 0x2E80 ? 1 : 2); });
}

QString footerText(const RowSource::Column &column)
{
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

// In letters of the given size: what can't be parted between two lines must fit into the width of its column.
int leastWidth(const RowSource &rows, int column, double size)
{
    const RowSource::Column &each = rows.columns.at(column);
    int letters = std::max(4, (lettersOf(each.shownName()) + 1) / 2);
    const auto measure = [&](const QString &text) {
        const bool mayPart = std::ranges::any_of(text, [](QChar sign) { return sign.isSpace() || sign >= u'\u2E80'; });
        letters = std::max(letters, mayPart ? std::min(lettersOf(text), 12) : lettersOf(text));
    };
    for (int row = 0; row < std::min(rows.count(), 1000); ++row)
        measure(formatted(rows.value(row, column), each.format));
    if (each.footer != RowSource::Footer::None)
        measure(formatted(rows.footer(column), each.format));
    return int(std::min(letters, 40) * capital * size / letterSize) + 200;
}

bool isEmpty(const RowSource &rows, int column)
{
    for (int row = 0; row < rows.count(); ++row)
        if (!rows.value(row, column).toString().trimmed().isEmpty())
            return false;
    return rows.count() > 0;
}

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
    QList<Column> columns{ { -1, 1000, 900 } };
    for (int column = 0; column < rows.columns.size(); ++column)
        columns.append({ column, columnWidth(rows, column), leastWidth(rows, column, leastSize) });
    const auto sum = [&columns](int Column::*width) {
        return std::accumulate(
            columns.cbegin(), columns.cend(), 0, [width](int sum, const Column &each) { return sum + each.*width; });
    };
    if (sum(&Column::wanted) > design.printableWidth() * 5 / 4)
        design.paper.transpose();
    const int across = design.printableWidth();
    if (sum(&Column::least) > across)
        columns.removeIf([&rows](const Column &each) { return each.column >= 0 && isEmpty(rows, each.column); });

    for (int lines = 1;; ++lines) {
        QList<QList<Column>> parts(lines);
        const int all = sum(&Column::least);
        int before = 0;
        for (const Column &each : std::as_const(columns)) {
            parts[int(qint64(before + each.least / 2) * lines / all)].append(each);
            before += each.least;
        }
        QList<Place> places;
        double scale = 1;
        bool fits = true;
        for (int line = 0; line < lines; ++line) {
            int least = 0, wanted = 0, x = 0;
            for (const Column &each : std::as_const(parts[line])) {
                least += each.least;
                wanted += each.wanted;
            }
            fits &= least <= across;
            scale = std::min(scale, double(across) / std::max(wanted, 1));
            for (const Column &each : std::as_const(parts[line])) { // what is left is shared as in the window
                const int width = each.least + int(qint64(across - least) * each.wanted / wanted);
                places.append({ each.column, line, x, width });
                x += width;
            }
            if (!parts[line].isEmpty())
                places.last().width += across - x;
        }
        if (!fits && lines < columns.size())
            continue;
        design.size = std::clamp(letterSize * scale * 1.2, leastSize, letterSize);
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

    ReportBand head{ .kind = ReportBand::Kind::Head, .height = 200 };
    const auto say = [&](const QString &text, double size, int height) {
        head.items.append({ .box = { 0, head.height - 200, across, height },
            .text = literal(text),
            .size = size,
            .across = Qt::AlignHCenter });
        head.height += height;
    };
    if (!shop.isEmpty())
        say(shop, 11, 600);
    say(title, 16, 1000);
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
            const auto middle = [](const QRect &box, const QString &text) {
                return ReportItem{ .box = box, .text = text, .across = Qt::AlignHCenter, .frame = allSides };
            };
            titles.items.append(titleOf(u"序号"_s, box(titleHeight)));
            data.items.append(middle(box(rowHeight), u"[行号]"_s));
            totals.items.append(middle(box(totalHeight), u"合计"_s));
            continue;
        }
        const RowSource::Column &column = rows.columns.at(place.column);
        titles.items.append(titleOf(column.shownName(), box(titleHeight)));
        titles.items.last().grows = true;
        data.items.append(cellOf(column, box(rowHeight)));
        ReportItem footer = cellOf(column, box(totalHeight));
        footer.text = footerText(column);
        footer.grows = false;
        totals.items.append(footer);
    }
    foot.items.append({ .box = { 0, 200, across / 2, 450 }, .text = u"打印时间：[打印日期] [打印时间]"_s });
    foot.items.append({ .box = { across / 2, 200, across - across / 2, 450 },
        .text = u"第 [页码] 页 共 [总页数] 页"_s,
        .across = Qt::AlignRight });

    design.bands = { head, titles, data };
    if (std::ranges::any_of(rows.columns, [](const auto &column) { return column.footer != RowSource::Footer::None; }))
        design.bands.append(totals);
    design.bands.append(foot);
    return design;
}

int columnWidth(const RowSource &rows, int column)
{
    const RowSource::Column &each = rows.columns.at(column);
    if (each.width > 0)
        return each.width * 2540 / 96;
    int letters = lettersOf(each.shownName());
    for (int row = 0; row < std::min(rows.count(), 100); ++row)
        letters = std::max(letters, lettersOf(formatted(rows.value(row, column), each.format)));
    return std::clamp(letters, 4, 40) * half + 250;
}

QString columnText(const RowSource::Column &column)
{
    const bool isPlain
        = std::ranges::all_of(column.name, [](QChar each) { return each.isLetterOrNumber() || each == u'_'; });
    return isPlain && !column.name.at(0).isDigit() ? u"[%1]"_s.arg(column.name) : u"[\"%1\"]"_s.arg(column.name);
}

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
    return { .box = box,
        .text = literal(title),
        .fill = QColor(0xEE, 0xEE, 0xEE),
        .across = Qt::AlignHCenter,
        .frame = allSides };
}

QString literal(QString text) { return text.replace(u'[', u"[["_s); }
