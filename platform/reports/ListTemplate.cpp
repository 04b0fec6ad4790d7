#include "platform/reports/ListTemplate.h"

#include "platform/data/Format.h"

#include <numeric>

using namespace Qt::StringLiterals;

namespace {

constexpr double letterSize = 9; // points
constexpr int half = 160; // width of a narrow letter in this size; Chinese ones take two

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

// Widths that fill the paper; it lies down when the columns would get too narrow.
QList<int> fitWidths(QList<int> widths, ReportTemplate &design)
{
    const int wanted = std::accumulate(widths.begin(), widths.end(), 0);
    if (wanted > design.printableWidth() * 5 / 4)
        design.paper.transpose();
    const double scale = double(design.printableWidth()) / wanted;
    design.size = std::clamp(letterSize * std::min(scale * 1.2, 1.0), 6.0, letterSize);
    int left = design.printableWidth();
    for (int &width : widths) {
        width = int(width * scale);
        left -= width;
    }
    widths.last() += left;
    return widths;
}

} // namespace

ReportTemplate listTemplate(const QString &title, const RowSource &all, const QString &name, const QString &note)
{
    const RowSource rows = all.listed();
    ReportTemplate design;
    design.title = title;
    QList<int> widths{ 1000 };
    for (int column = 0; column < rows.columns.size(); ++column)
        widths.append(columnWidth(rows, column));
    widths = fitWidths(widths, design);
    const int across = design.printableWidth();

    ReportBand head{ .kind = ReportBand::Kind::Head, .height = 1200 };
    head.items.append(
        { .box = { 0, 0, across, 1000 }, .text = literal(title), .size = 16, .across = Qt::AlignHCenter });
    if (!note.isEmpty()) {
        head.items.append({ .box = { 0, head.height, across, 500 }, .text = literal(note), .grows = true });
        head.height += 600;
    }
    ReportBand titles{ .kind = ReportBand::Kind::Titles, .height = 650 };
    ReportBand data{ .kind = ReportBand::Kind::Data, .height = 550, .rows = name };
    ReportBand totals{ .kind = ReportBand::Kind::Totals, .height = 600 };
    ReportBand foot{ .kind = ReportBand::Kind::PageFoot, .height = 700 };

    titles.items.append(titleOf(u"序号"_s, { 0, 0, widths.first(), titles.height }));
    data.items.append({ .box = { 0, 0, widths.first(), data.height },
        .text = u"[行号]"_s,
        .across = Qt::AlignHCenter,
        .frame = allSides });
    totals.items.append({ .box = { 0, 0, widths.first(), totals.height },
        .text = u"合计"_s,
        .across = Qt::AlignHCenter,
        .frame = allSides });
    int x = widths.first();
    for (qsizetype i = 0; i < rows.columns.size(); ++i) {
        const RowSource::Column &column = rows.columns.at(i);
        const int width = widths.at(i + 1);
        titles.items.append(titleOf(column.shownName(), { x, 0, width, titles.height }));
        data.items.append(cellOf(column, { x, 0, width, data.height }));
        ReportItem footer = cellOf(column, { x, 0, width, totals.height });
        footer.text = footerText(column);
        footer.grows = false;
        totals.items.append(footer);
        x += width;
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
