#pragma once

#include "platform/reports/Pages.h"

#include <QStringList>

class QPrinter;

// Writes the pages as a PDF file. Refuses when the file can't be written; an old one then stays as it was.
void writePdf(const PrintedReport &report, const QString &file, const Progress &progress = {});

// Prints without asking: on the named printer, else on that of the template, else on the default one.
void printReport(const PrintedReport &report, int copies = 1, const QString &printer = {});

// On a printer that somebody has chosen and set up; only the pages that it asks for.
void printOn(QPrinter &printer, const PrintedReport &report, const Progress &progress = {});
QStringList printers();
