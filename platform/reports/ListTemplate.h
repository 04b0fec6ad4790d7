#pragma once

#include "platform/reports/RowSource.h"
#include "platform/reports/Template.h"

// A template for any rows, so that every list prints before anybody has designed anything: title, column titles, rows,
// the columns' footers, page number. `name` is that of the rows; empty: the main ones. `note` stands below the title,
// `shop` above it, as in a template.
ReportTemplate listTemplate(const QString &title, const RowSource &rows, const QString &name = {},
    const QString &note = {}, const QString &shop = {});

// Numbers below each other get the same decimals: as many as one of them needs now. A template that is kept has to
// leave them open.
RowSource withEqualDecimals(RowSource rows);

// What a column needs on paper, by its width in a grid or by its values.
int columnWidth(const RowSource &rows, int column);
// The expression that prints a column, "[name]".
QString columnText(const RowSource::Column &column);
// What a column of this kind looks like in a table.
ReportItem cellOf(const RowSource::Column &column, const QRect &box);
ReportItem titleOf(const QString &title, const QRect &box);

// A text that is printed as it stands.
QString literal(QString text);
