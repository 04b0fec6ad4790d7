#pragma once

#include <QStringList>

struct ReportData;

// Empties what a report must not print: columns of its rows, and variables of these names. A template may ask for any.
void withhold(ReportData &data, const QStringList &names);
