#pragma once

#include "platform/reports/RowSource.h"

// Receipts as plain text, for printers that know nothing else. They are made from templates in the till's folder, whose
// lines look like this, with widths in bytes of GBK, where a Chinese character takes two:
//
//     '单号：'+formatS('%-12s',[djbh])+'  实收金额：'+formatN('%8.2f',[sshje])
//
// A line may also hold formatS('%s',[cap_sshje]), the amount in capitals. Texts are bytes as the printer wants them,
// each line ending in CR LF.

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
};
enum class Copies { Single, Batch }; // 打印一批 says 中草药 in place of the herbs, which aren't among its lines

// Composes the receipt as POSdevice.INI in the folder says, into `file` there. Refuses when something is missing; the
// file then holds what comes before it.
void PrintPosReceipt(
    const QString &folder, const QString &file, const ReceiptRows &rows, Copies copies = Copies::Single);

// Sends a text file to a port, a device or another file.
void CopyTextFile(const QString &file, const QString &port);
