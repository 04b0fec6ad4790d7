#include "client/shell/RecordPicker.h"

#include "client/shell/GridLayouts.h"
#include "client/shell/GridRows.h"
#include "platform/widgets/Grid.h"
#include "platform/widgets/Guard.h"

#include <QAction>

using namespace Qt::StringLiterals;

namespace {

KeptLayout layoutOf(const QString &name, const QString &title) { return { KeptLayout::Lists, name, title }; }

// Whose list they are, when they are members, goods, partners or staff: who may not export it there doesn't here.
QString listOf(const Dataset &rows)
{
    static const std::pair<QString, QString> lists[]{ { u"CardID"_s, u"Base_Info_Card"_s }, { u"spid"_s, u"spkfk"_s },
        { u"dwbh"_s, u"mchk"_s }, { u"ZhyID"_s, u"S_Info_ZhiYuan"_s } };
    for (const auto &[key, table] : lists)
        if (rows.has(key))
            return table;
    return {};
}

// Those that the rows have. What isn't shown isn't searched either, but for the mnemonic code that people type.
QList<GridColumn> searchedColumns(Session &session, const Dataset &rows, const KeptLayout &layout)
{
    QList<GridColumn> columns = layoutColumns(session, layout, &rows);
    columns.removeIf([&rows](const GridColumn &column) { return !column.visible || !rows.has(column.field); });
    const bool showsMnemonic = std::any_of(columns.cbegin(), columns.cend(),
        [](const GridColumn &column) { return column.field.compare(u"zjm", Qt::CaseInsensitive) == 0; });
    if (rows.has(u"zjm") && !showsMnemonic)
        columns += { .field = u"zjm"_s, .title = u"助记码"_s, .visible = false };
    return columns;
}

} // namespace

TFrmCommSelectDataSetRecord::TFrmCommSelectDataSetRecord(QWidget *at, Session &session, Dataset &rows,
    const QString &layoutName, const QString &title, const RecordChoice &choice)
    : RowPicker(at, rows,
        { .title = title,
            .columns = searchedColumns(session, rows, layoutOf(layoutName, title)),
            .multiSelect = choice.several,
            .tickKey = choice.tickKey,
            .typed = choice.typed,
            .check = choice.check,
            .storeLayout = [this, &session, layout = layoutOf(layoutName, title)](
                               const QList<GridColumn> &) { storeLayout(grid(), session, layout); } })
{
    auto *const write = new QAction(u"导出数据"_s, &grid());
    connect(write, &QAction::triggered, this,
        [this, &session, &rows, title] { guarded(this, [&] { exportGrid(session, grid(), title, listOf(rows)); }); });
    grid().addAction(write);
}

bool pickRecord(
    QWidget *at, Session &session, Dataset &rows, const QString &layoutName, const QString &title, const QString &typed)
{
    return TFrmCommSelectDataSetRecord(at, session, rows, layoutName, title, { .typed = typed }).pick();
}
