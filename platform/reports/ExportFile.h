#pragma once

#include "platform/reports/Export.h"

#include <optional>

class QWidget;

struct ExportFile
{
    QString name; // with the ending of its format
    ExportFormat format = ExportFormat::Excel;
};

// Asks where to write, and as what. Nothing when the user leaves.
std::optional<ExportFile> askForExportFile(QWidget *at, const QString &name, ExportFormat usual = ExportFormat::Excel);
