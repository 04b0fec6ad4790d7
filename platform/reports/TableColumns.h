#pragma once

#include "platform/reports/RowSource.h"
#include "platform/reports/Template.h"

// A table in a template: titles, rows and sums, whose cells stand below each other in several bands. Whatever changes
// in one column, the others make room, and the table never gets wider than the paper.

// The data band with the titles, groups and totals that belong to it.
QList<int> sectionBands(const ReportTemplate &design, int band);
// The same when it has titles, else none.
QList<int> tableBands(const ReportTemplate &design, int band);

// Edges between the columns, from left to right, with both ends of the table.
QList<int> columnEdges(const ReportTemplate &design, int band);

// `at` is one of the edges.
void insertColumn(ReportTemplate &design, int band, int at, const RowSource::Column &column, int width);
// `left` is that of a cell in the column.
void removeColumn(ReportTemplate &design, int band, int left);
void resizeColumn(ReportTemplate &design, int band, int left, int width);
void moveColumn(ReportTemplate &design, int band, int left, bool toTheRight);

// What fills the band from top to bottom gets as high.
void resizeBand(ReportBand &band, int height);
