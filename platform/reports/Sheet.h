#pragma once

#include "platform/reports/Export.h"

// What the writers of the formats share.

QVariant footerCell(const RowSource &rows, int column); // the name or number below a column; empty without a footer
bool hasFooters(const RowSource &rows);
void tellStep(const OnStep &onStep, int row, int of);
[[noreturn]] void refuseFile(const QString &file);

// A sheet as Excel files of both kinds hold it.
struct SheetCell
{
    int row;
    int column;
    QVariant value; // a double, or a text that is never taken for a formula
    bool isTitle;
};

// Titles, rows and footers, row by row. Refuses more rows than the kind of file can hold.
void eachCell(
    const RowSource &rows, int mostRows, const OnStep &onStep, const std::function<void(const SheetCell &)> &write);

double lettersOf(const RowSource &rows, int column); // how wide a column is
QString sheetName(QString title);

QByteArray excelFile(const RowSource &rows, const QString &title, const OnStep &onStep); // .xlsx
QByteArray oldExcelFile(const RowSource &rows, const QString &title, const OnStep &onStep); // .xls
