#include "client/definitions/PickDialog.h"

#include "client/definitions/Definition.h"
#include "client/shell/AmountNote.h"
#include "client/shell/GridLayouts.h"
#include "client/shell/Session.h"
#include "platform/data/Dataset.h"
#include "platform/widgets/Grid.h"
#include "platform/widgets/Look.h"
#include "platform/widgets/RowPicker.h"

#include <QFontMetrics>

using namespace Qt::StringLiterals;

namespace {

void showAsInLines(GridColumn &column, const Definition &document, const QFontMetrics &titles)
{
    const Rows::Row line = document.line(column.field);
    if (const QString format = line.text(u"dispformat"); !format.isEmpty())
        column.format = format;
    const int title = titles.horizontalAdvance(column.title) + 2 * look::cellPadding + 4;
    column.width = std::max({ column.width, line.text(u"gridwidth").toInt(), title });
}

} // namespace

QList<Values> pickFromList(
    QWidget *at, Session &session, const PickList &list, const Rows &rows, const Definition *document)
{
    Dataset offered(session.database());
    offered.open(rows);
    if (list.offers)
        offered.setFilter([&](int row) { return list.offers(rows[row].values()); });
    const KeptLayout layout{ KeptLayout::OwnColumns, list.layout };
    QList<GridColumn> columns = layoutColumns(session, layout, &offered);
    for (GridColumn &column : columns) {
        if (document)
            showAsInLines(column, *document, at->fontMetrics());
        if (list.scheme.hidden.contains(column.field, Qt::CaseInsensitive))
            column.visible = false;
    }

    QList<Values> chosen;
    std::function<void()> take;
    RowPicker picker(at, offered,
        { .title = list.scheme.title,
            .columns = columns,
            .multiSelect = list.several,
            .check = [&take] { take(); },
            .storeLayout = [&](const QList<GridColumn> &) { storeLayout(picker.grid(), session, layout); } });
    picker.grid().setRemark(amountNote(columns));
    picker.grid().setFooterNote(list.scheme.noteOfRest(rows.count()));
    const auto takeCurrent = [&] {
        const Values row = offered.values();
        if (list.check)
            list.check(row);
        chosen += row;
    };
    take = [&] {
        chosen.clear();
        list.several ? picker.grid().eachSelectedRow(takeCurrent) : takeCurrent();
    };
    picker.setObjectName(list.name);
    picker.resize(list.scheme.size);
    return picker.pick() ? chosen : QList<Values>();
}
