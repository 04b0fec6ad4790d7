#pragma once

#include "platform/reports/RowSource.h"

class Grid;
class Session;

// The rows of a grid for reports and exports, in the order and with the titles, formats and sums that it shows; behind
// them, hidden, the other columns that its rows have. What is still being typed is taken, or refused, at once; the rows
// are read when something is printed.
RowSource rowsOf(const Grid &grid);

// Lets the user write what the grid shows into a file: Excel, HTML, XML, text, CSV or PDF. Refuses who may not export
// that function, see mayExport().
void exportGrid(
    const Session &session, Grid &grid, const QString &name = QStringLiteral("文件1"), const QString &function = {});
