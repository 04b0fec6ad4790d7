#include "client/shell/WithheldValues.h"

#include "platform/reports/ReportData.h"

void withhold(ReportData &data, const QStringList &names)
{
    if (names.isEmpty())
        return;
    for (ReportData::NamedRows &source : data.sources) {
        for (RowSource::Column &column : source.rows.columns)
            column.hidden |= names.contains(column.name, Qt::CaseInsensitive);
        source.rows.value = [names, columns = source.rows.columns, value = source.rows.value](int row, int column) {
            return names.contains(columns.at(column).name, Qt::CaseInsensitive) ? QVariant() : value(row, column);
        };
    }
    for (ReportData::Variable &variable : data.variables)
        if (names.contains(variable.name, Qt::CaseInsensitive))
            variable.value = QVariant();
}
