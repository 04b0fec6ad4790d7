/*
 * Turns the first data band of a report template into a plain table for files that hold rows. The
 * items of the band become columns from left to right, and the titles band above supplies their
 * captions. Cells are evaluated only when the table is read.
 */
#include "platform/reports/ReportTable.h"

#include "platform/reports/Expression.h"

using namespace Qt::StringLiterals;

namespace {

using Kind = ReportBand::Kind;

// What stands above the item in the titles.
QString titleAbove(const ReportItem &item, const ReportBand *titles)
{
    QString title;
    int widest = 0;
    // The title with the widest overlap wins, the first one on a tie; one that merely touches the
    // item does not count. For an item from 2000 to 3000, a title from 0 to 2200 overlaps by 200
    // and one from 2200 to 3200 by 800, so the second is taken.
    for (const ReportItem &each : titles ? titles->items : QList<ReportItem>()) {
        const int left = std::max(each.box.x(), item.box.x());
        const int right = std::min(each.box.x() + each.box.width(), item.box.x() + item.box.width());
        if (each.kind == ReportItem::Kind::Text && right - left > widest) {
            widest = right - left;
            title = each.text;
        }
    }
    // A doubled bracket stands for a single one in a template's text.
    return title.replace(u"[["_s, u"["_s);
}

} // namespace

RowSource tableOf(const ReportTemplate &design, const ReportData &data)
{
    const auto band = std::ranges::find(design.bands, Kind::Data, &ReportBand::kind);
    const int source = band == design.bands.end() ? -1 : data.source(band->rows);
    // No data band or no such source: the table is empty, without columns.
    if (source < 0)
        return {};
    // Searches only above the data band and gives `band` itself when there are no titles, which is
    // tested further down.
    const auto titles
        = std::find_if(design.bands.begin(), band, [](const auto &each) { return each.kind == Kind::Titles; });

    ReportScope scope = ReportScope::of(data);
    scope.inRow = true;
    scope.nearest = source;

    QList<ReportItem> items = band->items;
    items.removeIf(
        [](const ReportItem &item) { return item.text.isEmpty() || item.kind == ReportItem::Kind::Picture; });
    // Items are stored in any order. Those with the same left edge keep theirs.
    std::ranges::stable_sort(items, {}, [](const ReportItem &item) { return item.box.x(); });

    const RowSource &rows = data.sources.at(source).rows;
    RowSource table{ .count = rows.count };
    QList<TextTemplate> texts;
    QStringList problems;
    for (const ReportItem &item : items) {
        texts.append(TextTemplate(item.text, item.format, data, scope, problems));
        // The kind is judged by the first row alone; without rows, or with an empty first value,
        // the column is text.
        const QVariant first = rows.count() > 0 ? texts.last().value(scope) : QVariant();
        const bool isNumber = first.typeId() == QMetaType::Double || first.typeId() == QMetaType::Int
            || first.typeId() == QMetaType::LongLong;
        table.columns.append({ .name = item.text,
            .title = titleAbove(item, titles == band ? nullptr : &*titles),
            .kind = isNumber ? Rows::Kind::Number : Rows::Kind::Text,
            .format = item.format });
    }
    // Each call moves the lambda's own copy of the scope to the wanted row, hence `mutable`.
    // Places count from 0 and the row number from 1, so row 4 has number 5.
    table.value = [texts, scope, source](int row, int column) mutable {
        scope.places[source].row = row;
        scope.places[source].number = row + 1;
        return texts.at(column).value(scope);
    };
    return table;
}
