#pragma once

#include "platform/reports/Pages.h"

enum class ExportFormat { Excel, Html, Xml, Csv, Text, Pdf };

// Writes titles, rows and footers into a file. Excel gets its old format when the name ends with .xls. An old file
// stays as it was until the new one is complete. Refuses when the file can't be written. On paper, so in a PDF, `shop`
// stands above the title.
void exportRows(const QString &file, ExportFormat format, const RowSource &rows, const QString &title = {},
    const OnStep &onStep = {}, const QString &shop = {});
