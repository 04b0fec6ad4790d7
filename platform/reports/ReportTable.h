#pragma once

#include "platform/reports/ReportData.h"
#include "platform/reports/Template.h"

// The table that a report prints: the columns of its first data band under their printed titles. It reads `data` as
// long as it lives.
RowSource tableOf(const ReportTemplate &design, const ReportData &data);
