#pragma once

#include "platform/reports/ReportData.h"
#include "platform/reports/Template.h"

class QWidget;

// Shows what would be printed, and lets the user print it or keep it as a file. Returns when the window is closed.
// `onKept` hears of each file.
void previewReport(QWidget *at, const ReportTemplate &design, const ReportData &data,
    const std::function<void(const QString &title, const QString &file)> &onKept = {});

// A window whose rows may be printed, but not kept as a file, has the property paperOnly. It holds for those over it.
bool isForPaperOnly(const QWidget *window);
