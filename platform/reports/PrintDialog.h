#pragma once

#include "platform/reports/Printing.h"

class QWidget;

// Printer, copies and pages; nothing when the user leaves.
std::optional<PrintChoice> askHowToPrint(QWidget *at, const PrintedReport &report, int currentPage);
