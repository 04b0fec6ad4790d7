#pragma once

#include "platform/reports/Barcode.h"
#include "platform/reports/ReportData.h"
#include "platform/reports/Template.h"

// A report that is ready for screen, paper or PDF: everything in its final place. Lengths are hundredths of a
// millimetre, from the corner of the paper.
struct PrintedItem
{
    const ReportItem *look = nullptr; // in the design below
    QRect box = {};
    QString text = {}; // lines end with \n
    int size = 0; // of its letters
    QImage picture = {};
    Barcode barcode = {};
};

struct PrintedPage
{
    QSize size = {};
    QList<PrintedItem> items = {};
};

struct PrintedReport
{
    std::shared_ptr<const ReportTemplate> design;
    QList<PrintedPage> pages = {};
    QStringList problems = {}; // what couldn't be understood or found; those places are empty
};

// Told now and then how far the work is; stops it by throwing.
using OnStep = std::function<void(int done, int of)>;

PrintedReport layOut(const ReportTemplate &design, const ReportData &data, const OnStep &onStep = {});
