#include "client/gsp/Lines.h"

#include "client/basedata/RecordDialog.h"
#include "client/shell/RecordForm.h"
#include "platform/widgets/Grid.h"

LineTable lineTable(Session &session, const QString &name)
{
    return std::make_shared<MasterTable>(session,
        MasterListKind{ .table = name,
            .first = MasterListKind::First::All,
            .codes = MasterListKind::Codes::Typed,
            .deletion = MasterListKind::Deletion::Remove,
            .entersSeveral = false });
}

bool editLine(QWidget *at, Session &session, MasterTable &table, const Dataset &line)
{
    const RecordEntry entry{ .id = line.text(table.keyColumn()), .place = table.caption() };
    return !line.isEmpty() && !enterRecord(at, session, table, entry).isEmpty();
}

QStringList offerValues(Grid &grid, Session &session)
{
    QStringList offering;
    for (const GridColumn &column : grid.columns()) {
        if (!column.editable || !column.visible || fieldValues(session, column.field).isEmpty())
            continue;
        offering += column.field;
        grid.changeColumn(column.field, [&](GridColumn &changed) {
            changed.choices = [&session, field = column.field] { return fieldValues(session, field); };
        });
    }
    return offering;
}
