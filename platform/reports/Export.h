#pragma once

#include "platform/reports/Pages.h"

enum class ExportFormat { Excel, Html, Xml, Csv, Text, Pdf };

// Writes titles, rows and footers into a file. An old file stays as it was until the new one is complete. Refuses when
// the file can't be written.
void exportRows(const QString &file, ExportFormat format, const RowSource &rows, const QString &title = {},
    const OnStep &onStep = {});

// --- for the writers of the formats ---

// The name or number below a column; empty without a footer.
QVariant footerCell(const RowSource &rows, int column);
bool hasFooters(const RowSource &rows);
void tellStep(const OnStep &onStep, int row, int of);
[[noreturn]] void refuseFile(const QString &file);

QByteArray excelFile(const RowSource &rows, const QString &title, const OnStep &onStep);
