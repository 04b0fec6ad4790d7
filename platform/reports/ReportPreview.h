#pragma once

#include "platform/reports/ReportData.h"
#include "platform/reports/Template.h"

class QWidget;

// Shows what would be printed, and lets the user print it or keep it as a file. Returns when the window is closed.
void previewReport(QWidget *at, const ReportTemplate &design, const ReportData &data);
