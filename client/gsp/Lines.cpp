/*
 * Gives the sheets and record lists their common access to a table of lines: checked against the
 * registry, edited in a dialog, with values offered in the grid. lineTable() makes the check
 * before it builds the MasterTable, which editLine() later takes.
 */
#include "client/gsp/Lines.h"

#include "client/basedata/RecordDialog.h"
#include "client/shell/RecordForm.h"
#include "client/shell/Session.h"
#include "platform/widgets/Grid.h"

using namespace Qt::StringLiterals;

void requireRegistered(Session &session, const QString &table)
{
    const Rows known = session.database().recall(
        u"select * from tblist where lower(tbname) = lower(:name)"_s, { { u"name"_s, table } });
    // Stops at the first empty column and names it in the message. MasterTable gets its key, code
    // and name columns from these entries.
    for (const auto &[column, what] :
        { std::pair(u"tbname"_s, u"西文表名"_s), std::pair(u"TableChineseName"_s, u"中文名称"_s),
            std::pair(u"idkey"_s, u"ID"_s), std::pair(u"codefld"_s, u"编号"_s), std::pair(u"namefld"_s, u"名称"_s) })
        if (known.first().text(column).isEmpty())
            throw Refused(u"表S_TableList里的%1字段为空,请检查"_s.arg(what));
}

LineTable lineTable(Session &session, const QString &name, const std::function<void(Dataset &line)> &onNewLine)
{
    requireRegistered(session, name);
    return std::make_shared<MasterTable>(session,
        MasterListKind{ .table = name,
            .first = MasterListKind::First::All,
            .codes = MasterListKind::Codes::Shared,
            .deletion = MasterListKind::Deletion::Remove,
            .onNewRow = onNewLine });
}

bool editLine(QWidget *at, Session &session, MasterTable &table, const Dataset &line)
{
    const RecordEntry entry{ .id = line.text(table.keyColumn()), .place = table.caption() };
    // An empty line opens no dialog. The callers read their lines again only on true.
    return !line.isEmpty() && !enterRecord(at, session, table, entry).isEmpty();
}

QStringList offerValues(Grid &grid, Session &session)
{
    QStringList offering;
    for (const GridColumn &column : grid.columns()) {
        // Left out are columns that are hidden, can't be typed into or have no kept values. The
        // record lists use the result as the path of the Enter key, so it must hold only reachable
        // columns.
        if (!column.editable || !column.visible || fieldValues(session, column.field).isEmpty())
            continue;
        offering += column.field;
        grid.changeColumn(column.field, [&](GridColumn &changed) {
            // The field name is copied because the function outlives this loop. The session is
            // held by reference and has to outlive the grid.
            changed.choices = [&session, field = column.field] { return fieldValues(session, field); };
        });
    }
    return offering;
}
