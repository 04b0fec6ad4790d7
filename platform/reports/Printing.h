#pragma once

#include "platform/reports/Pages.h"

#include <QStringList>

// Writes the pages as a PDF file. Refuses when the file can't be written; an old one then stays as it was.
void writePdf(const PrintedReport &report, const QString &file, const OnStep &onStep = {});

struct PrintChoice
{
    QString printer = {}; // empty: that of the template, else the default one
    int copies = 1;
    int from = 1;
    int to = 0; // 0: the last page
};

// Prints without asking. Refuses when there is no such printer or it doesn't answer.
void printReport(const PrintedReport &report, const PrintChoice &choice = {}, const OnStep &onStep = {});

QStringList printers();
QString printerFor(const PrintedReport &report); // the template's if it is here, else the default one
