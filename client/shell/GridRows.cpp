#include "client/shell/GridRows.h"

#include "client/shell/Rights.h"
#include "client/shell/Session.h"
#include "platform/reports/ExportFile.h"
#include "platform/reports/ReportPreview.h"
#include "platform/widgets/Grid.h"
#include "platform/widgets/Message.h"
#include "platform/widgets/Progress.h"

#include <QDesktopServices>
#include <QFileInfo>
#include <QSet>
#include <QUrl>

using namespace Qt::StringLiterals;

namespace {

RowSource::Footer footerOf(GridColumn::Footer footer)
{
    switch (footer) {
    case GridColumn::Footer::None:
        return RowSource::Footer::None;
    case GridColumn::Footer::Count:
        return RowSource::Footer::Count;
    case GridColumn::Footer::Sum:
        return RowSource::Footer::Sum;
    case GridColumn::Footer::Average:
        return RowSource::Footer::Average;
    case GridColumn::Footer::Min:
        return RowSource::Footer::Least;
    case GridColumn::Footer::Max:
        return RowSource::Footer::Greatest;
    }
    Q_UNREACHABLE();
}

} // namespace

RowSource rowsOf(const Grid &grid)
{
    RowSource rows;
    Dataset *const data = grid.dataset();
    if (!data)
        return rows;
    emit data->collect(); // what is still being typed stands on the screen, too
    QList<int> fields;
    const auto add = [&](int field, const RowSource::Column &column) {
        if (field < 0 || fields.contains(field))
            return;
        fields += field;
        rows.columns += column;
        rows.columns.last().name = data->columns().at(field).name;
        rows.columns.last().kind = data->columns().at(field).kind;
    };
    for (const GridColumn &column : grid.columns())
        if (column.visible)
            add(data->column(column.field),
                { .title = QString(column.title).replace(u'|', u' '),
                    .format = column.format,
                    .width = column.width,
                    .footer = footerOf(column.footer) });
    for (int field = 0; field < data->columns().size(); ++field)
        add(field, { .hidden = true });
    QSet<int> withheld; // empty, but there: a template may ask for them
    for (const QString &name : grid.property("withheld").toStringList())
        withheld += data->column(name);
    rows.count = [data] { return data->count(); };
    rows.value = [data, fields, withheld](int row, int column) {
        const int field = fields.at(column);
        return withheld.contains(field) ? QVariant() : data->valueAt(row, field);
    };
    return rows;
}

void exportGrid(const Session &session, Grid &grid, const QString &name, const QString &function)
{
    if (isForPaperOnly(&grid) || !mayExport(session, function))
        throw Refused(u"您没有导出数据的权限!"_s);
    const RowSource rows = rowsOf(grid); // a wrong cell is told of before the name of the file is asked for
    const std::optional<ExportFile> file = askForExportFile(&grid, name);
    if (!file)
        return;
    {
        Progress progress(&grid, u"正在导出数据..."_s, Progress::CanCancel);
        exportRows(
            file->name, file->format, rows.listed(), QFileInfo(file->name).completeBaseName(),
            [&](int done, int of) { progress.step(done, of); }, grid.property("shop").toString());
    }
    session.log(name, u"导出 %1 行: %2"_s.arg(grid.dataset()->count()).arg(file->name));
    if (ask(&grid, u"数据导出成功\n%1\n现在打开吗？"_s.arg(file->name)))
        QDesktopServices::openUrl(QUrl::fromLocalFile(file->name));
}
