#include "client/shell/GridLayouts.h"

#include "client/shell/AmountNote.h"
#include "client/shell/Rights.h"
#include "client/shell/Session.h"
#include "platform/data/Format.h"
#include "platform/widgets/CommandCheck.h"
#include "platform/widgets/Grid.h"
#include "platform/widgets/GridLayout.h"
#include "platform/widgets/Guard.h"
#include "platform/widgets/Look.h"
#include "platform/widgets/Message.h"

#include <QAction>
#include <QApplication>
#include <QFontMetrics>

using namespace Qt::StringLiterals;

namespace {

LayoutTable tableOf(KeptLayout::Store store)
{
    switch (store) {
    case KeptLayout::Lists:
        return LayoutTable::lists();
    case KeptLayout::MasterLists:
        return LayoutTable::masterLists();
    case KeptLayout::Schemes:
        return LayoutTable::schemes();
    case KeptLayout::OwnColumns:
        break;
    }
    return LayoutTable::editableGrids();
}

template <class Columns> auto *find(Columns &columns, const QString &field)
{
    const auto found = std::find_if(columns.begin(), columns.end(),
        [&](const GridColumn &each) { return each.field.compare(field, Qt::CaseInsensitive) == 0; });
    return found == columns.end() ? nullptr : &*found;
}

// Wide enough for what such columns hold.
int usualWidth(const Dataset::Column &column)
{
    static const QList<QPair<int, QStringList>> widths{
        { 48, u"dw sjsz"_s.split(u' ') },
        { 76, u"maolv jingd helkc rijxs kxts jlgg"_s.split(u' ') },
        { 92, u"sxrq baozhiqi spbh danwbh pihao ywy huowname zhjhrq ontime zjm"_s.split(u' ') },
        { 120, u"shpgg sptm pizhwh lshh plh"_s.split(u' ') },
        { 180, u"spmch tongym caogsm"_s.split(u' ') },
        { 200, u"shengccj zhjhdwmch yljgname"_s.split(u' ') },
        { 300, u"dwmch"_s.split(u' ') },
    };
    for (const auto &[width, fields] : widths)
        if (fields.contains(column.name, Qt::CaseInsensitive))
            return width;
    if (column.name.endsWith(u"djbh", Qt::CaseInsensitive))
        return 120;
    if (column.name.endsWith(u"rq", Qt::CaseInsensitive))
        return 92;
    return column.kind == Rows::Kind::Number || column.kind == Rows::Kind::Integer ? 80 : 100;
}

// Amounts and prices stand under each other, whatever the statement gives.
void align(QList<GridColumn> &columns)
{
    for (GridColumn &column : columns)
        if (column.format.isEmpty() && column.ticked.isEmpty())
            column.format = moneyPattern(column.field, column.title);
}

// Where a name means something else in one table, the caption stands under table.column.
void takeCaptions(QList<GridColumn> &columns, Database &database, const QString &table = {})
{
    QStringList fields;
    for (const GridColumn &column : std::as_const(columns))
        fields += column.field.toLower();
    const Rows rows = database.recall(uR"(
        select lower(c.fdname) as field, trim(coalesce(o.chnname, c.chnname)) as caption
        from fldlist c left join fldlist o on o.fdname = :table || '.' || c.fdname
        where lower(c.fdname) = any(string_to_array(:fields, ',')))"_s,
        { { u"table"_s, table }, { u"fields"_s, fields.join(u',') } });
    for (const Rows::Row row : rows)
        if (GridColumn *column = find(columns, row.text(u"field")); column && !row.text(u"caption").isEmpty())
            column->title = row.text(u"caption");
}

// Columns that nobody has designed yet.
QList<GridColumn> usualColumns(const Dataset *rows, Database &database, const QString &table)
{
    QList<GridColumn> columns;
    if (!rows)
        return columns;
    for (const Dataset::Column &column : rows->columns())
        columns += { .field = column.name, .title = column.name, .width = usualWidth(column) };
    takeCaptions(columns, database, table);
    QFont font = QApplication::font();
    font.setPixelSize(look::labelSize);
    const QFontMetrics titles(font);
    for (GridColumn &column : columns) {
        column.width = std::max(column.width, titles.horizontalAdvance(column.title) + 2 * look::cellPadding + 4);
        column.visible = !column.title.endsWith(u"内码"); // nobody reads it
    }
    return columns;
}

// The kept columns, each with what the window has said of it.
QList<GridColumn> arranged(const QList<GridColumn> &own, QList<GridColumn> kept, const LayoutTable &table)
{
    for (GridColumn &column : kept) {
        const GridColumn *const known = find(own, column.field);
        if (!known)
            continue;
        column.format = known->format;
        column.ticked = known->ticked;
        column.unticked = known->unticked;
        column.choices = known->choices;
        if (!column.colour.isValid())
            column.colour = known->colour;
        if (!column.textColour.isValid())
            column.textColour = known->textColour;
        if (table.editable.isEmpty())
            column.editable = known->editable;
        if (column.footer == GridColumn::Footer::None)
            column.footer = known->footer;
    }
    return kept;
}

QList<GridColumn> keptColumns(Database &database, const KeptLayout &layout)
{
    QList<GridColumn> columns = GridLayout(database, tableOf(layout.store)).read(layout.name);
    if (layout.store != KeptLayout::MasterLists || columns.isEmpty())
        return columns;
    const QList<GridColumn> sums = GridLayout(database, LayoutTable::lists()).read(layout.name);
    for (GridColumn &column : columns) // a master list keeps its sums with the other lists
        if (const GridColumn *const known = find(sums, column.field))
            column.footer = known->footer;
    return columns;
}

void offerStoring(Grid &grid, Session &session, const KeptLayout &layout)
{
    const QString name = u"storeLayout"_s;
    delete grid.findChild<QAction *>(name, Qt::FindDirectChildrenOnly);
    auto *const action = new QAction(u"网格宽度设置"_s, &grid);
    action->setObjectName(name);
    QObject::connect(action, &QAction::triggered, &grid,
        [&grid, &session, layout] { guarded(&grid, [&] { storeLayout(grid, session, layout); }); });
    grid.addAction(action);
}

QStringList withheldIn(const Session &session, const KeptLayout &layout)
{
    return layout.withheld + withheldPrices(session);
}

// As the user has arranged them, in the looks that are kept, and hidden what the grid doesn't show.
QList<GridColumn> columnsToStore(const Grid &grid, const QList<GridColumn> &kept, const QStringList &withheld)
{
    QList<GridColumn> columns = grid.columns();
    for (GridColumn &column : columns) {
        const GridColumn *const known = find(kept, column.field);
        if (known) {
            column.colour = known->colour;
            column.textColour = known->textColour;
            column.fontName = known->fontName;
            column.fontSize = known->fontSize;
            column.fontStyle = known->fontStyle;
        }
        if (withheld.contains(column.field, Qt::CaseInsensitive))
            column.visible = !known || known->visible;
    }
    for (const GridColumn &column : kept)
        if (!find(columns, column.field))
            columns += column;
    if (kept.isEmpty() && grid.dataset())
        for (const Dataset::Column &column : grid.dataset()->columns())
            if (!find(columns, column.name))
                columns += { .field = column.name, .title = column.name, .visible = false };
    return columns;
}

// What people call the layout; when the window doesn't say, the name that is kept.
Values titleFor(Database &database, const KeptLayout &layout)
{
    if (layout.store == KeptLayout::OwnColumns)
        return {};
    const QString column = layout.store == KeptLayout::Schemes ? u"FangAnName"_s : u"TableChineseName"_s;
    if (!layout.title.isEmpty())
        return { { column, layout.title } };
    const LayoutTable table = tableOf(layout.store);
    const Rows known
        = database.run(u"select max(%1) as title from %2 where %3 = :name"_s.arg(column, table.table, table.key),
            { { u"name"_s, layout.name } });
    const QString title = known.first().text(u"title");
    return { { column, title.isEmpty() ? layout.name : title } };
}

// The record dialog of a table shows its fields in the order of the list. A table without one gets the rows for it.
void bringDialogInLine(Database &database, const KeptLayout &layout)
{
    const LayoutTable list = tableOf(layout.store);
    const Values values{ { u"name"_s, layout.name }, { u"title"_s, layout.title } };
    if (layout.store == KeptLayout::Lists
        && !GridLayout(database, LayoutTable::masterLists()).read(layout.name).isEmpty())
        return; // a picker of the table; its dialog follows the master list
    database.run(uR"(
        insert into S_TableFieldDisplayStyle (TableName, TableChineseName, RowID, FieldName, FieldChineseName, DisplayStyle)
        select TableName, TableChineseName, RowID, FieldName, FieldChineseName, 'Text' from %1 l
        where TableName = :name
          and (not exists (select from S_TableFieldDisplayStyle s where s.TableName = l.TableName)
               or exists (select from S_TableFieldDisplayStyle s
                          where (s.TableName, s.FieldName) = (l.TableName, l.FieldName)))
        on conflict (TableName, FieldName) do update set RowID = excluded.RowID)"_s.arg(list.table),
        values);
    database.run(uR"(
        insert into S_TableFieldDisplayTabSheet (TableName, TableChineseName, TabSheetCode, TabSheetName)
        select distinct TableName, cast(:title as text), TabSheetCode, '基础资料[' || substr(TabSheetCode, 9, 1) || ']'
        from S_TableFieldDisplayStyle where TableName = :name
        on conflict do nothing)"_s,
        values);
}

} // namespace

int wholeWidth(const QString &column)
{
    static const QHash<QString, int> widths{ { u"shpgg"_s, 134 }, { u"shengccj"_s, 200 } };
    return widths.value(column.toLower());
}

QList<GridColumn> layoutColumns(Session &session, const KeptLayout &layout, const Dataset *rows)
{
    QList<GridColumn> columns = keptColumns(session.database(), layout);
    if (columns.isEmpty())
        columns = usualColumns(rows, session.database(), layout.name);
    align(columns);
    const QStringList withheld = withheldIn(session, layout);
    for (GridColumn &column : columns) {
        column.width = std::max(column.width, wholeWidth(column.field));
        column.visible = column.visible && !withheld.contains(column.field, Qt::CaseInsensitive);
    }
    return columns;
}

static void showLayout(Grid &grid, Session &session, const KeptLayout &layout)
{
    const QList<GridColumn> kept = keptColumns(session.database(), layout);
    if (!kept.isEmpty()) {
        const QList<GridColumn> own = grid.columns();
        QList<GridColumn> columns = arranged(own, kept, tableOf(layout.store));
        if (layout.store == KeptLayout::OwnColumns && grid.hasOwnColumns()) {
            columns.removeIf([&](const GridColumn &column) { return !find(own, column.field); });
            for (GridColumn &column : columns)
                if (const QString title = find(own, column.field)->title; !title.isEmpty())
                    column.title = title; // a column's name alone doesn't tell the group, nor what it means here
            std::copy_if(own.cbegin(), own.cend(), std::back_inserter(columns),
                [&](const GridColumn &column) { return !find(kept, column.field); });
        }
        grid.setColumns(columns);
    } else if (!grid.hasOwnColumns()) {
        grid.setColumns(usualColumns(grid.dataset(), session.database(), layout.name));
    }
    QList<GridColumn> columns = grid.columns();
    align(columns);
    const QStringList withheld = withheldIn(session, layout);
    for (GridColumn &column : columns) {
        column.fullWidth = std::max(column.fullWidth, wholeWidth(column.field));
        column.visible = column.visible && !withheld.contains(column.field, Qt::CaseInsensitive);
    }
    grid.setColumns(columns);
    grid.setRemark(amountNote(columns));
    grid.setProperty("withheld", withheld);
    grid.setProperty("shop", session.branch().company);
}

void applyLayout(Grid &grid, Session &session, const KeptLayout &layout)
{
    showLayout(grid, session, layout);
    offerStoring(grid, session, layout);
}

void keepLayout(Grid &grid, Session &session, const KeptLayout &layout)
{
    checkCommand(&grid);
    Database &database = session.database();
    database.transaction([&] {
        const GridLayout store(database, tableOf(layout.store));
        QList<GridColumn> columns = columnsToStore(grid, store.read(layout.name), withheldIn(session, layout));
        takeCaptions(columns, database, layout.name);
        const Values title = titleFor(database, layout);
        store.store(layout.name, columns, title);
        if (layout.store == KeptLayout::Lists)
            GridLayout(database, LayoutTable::listsBeingChanged()).store(layout.name, columns, title);
        if (layout.store == KeptLayout::Lists || layout.store == KeptLayout::MasterLists)
            bringDialogInLine(database, layout);
    });
    showLayout(grid, session, layout);
}

void storeLayout(Grid &grid, Session &session, const KeptLayout &layout)
{
    keepLayout(grid, session, layout);
    tell(&grid, u"网格字体宽度颜色大小保存完成"_s, Sign::Info);
}

void ApplyFldListCaptions(Grid &grid, Session &session)
{
    QList<GridColumn> columns = grid.columns();
    takeCaptions(columns, session.database());
    align(columns);
    grid.setColumns(columns);
}

void SetGridSumFooters(Grid &grid)
{
    static const QStringList summed
        = u"oldyshye yshye yhje kcshl shl kcje je hsje dbje hwshl hwje sshje ysje yfje shkje ml she chbje zhaol xshe "
          "rkshl rkje chkshl chkje zhmje psje shpje lshe tcje ykfpje xshsl zdhsje sjsz yisfje shplsje shphsje adtcje "
          "xjtcje tc_bfb lks diaocje jcshl jcje cysyfk hwjcsh hwjcer qchshu qcye xshje czje CashMoney GiveMoney "
          "wkfpje shqjzhshl shqjzhje zrjcsl zrjcje jrjcshl jrjcje"_s.split(u' ');
    // In a ledger these run from row to row.
    static const QStringList running = u"jcshl jcje hwjcsh hwjcer yshye oldyshye qcye"_s.split(u' ');
    const bool isLedger = grid.dataset() && grid.dataset()->has(u"djbh");
    QList<GridColumn> columns = grid.columns();
    for (GridColumn &column : columns)
        if (summed.contains(column.field, Qt::CaseInsensitive)
            && !(isLedger && running.contains(column.field, Qt::CaseInsensitive)))
            column.footer = GridColumn::Footer::Sum;
    grid.setColumns(columns);
}
