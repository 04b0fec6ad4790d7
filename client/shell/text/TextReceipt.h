#pragma once

#include "platform/reports/RowSource.h"

#include <optional>

// Receipts as plain text, for printers that know nothing else. They are made from templates in the till's folder, whose
// lines look like this, with widths in bytes of GBK, where a Chinese character takes two:
//
//     '单号：'+formatS('%-12s',[djbh])+'  实收金额：'+formatN('%8.2f',[sshje])
//
// A line may also hold formatS('%s',[cap_sshje]), the amount in capitals, or [shop] in the middle of the paper. Texts
// are bytes as the printer wants them, each line ending in CR LF.

// How a template is used up: once for the first row, whole for each row, or line by line for each row.
enum class Band { Once, EachRow, EachLine, EachLineWithMoney };
QByteArray receiptBand(const QString &templateFile, Band band, const RowSource &rows);

// What a sold bill consists of.
struct ReceiptRows
{
    RowSource head; // retmast, one row
    RowSource tenders; // retjels
    RowSource lines; // retmxls
    RowSource classes = {}; // sums by class: FlCode, FlName, shl, ysje, sshje
    QStringList marks = {}; // above all else, whatever the templates say
    std::optional<double> herbs = {}; // their sum, when they aren't among the lines: 打印一批 doesn't name them
};

// Composes the receipt as POSdevice.INI in the folder says, into `file` there. Refuses when something is missing; the
// file then holds what comes before it. With a port it is printed, too, also when there is no room for the file.
void PrintPosReceipt(
    const QString &folder, const QString &file, const ReceiptRows &rows, const QString &port = QString());

// Sends a text file to a port, a device or another file.
void CopyTextFile(const QString &file, const QString &port);
