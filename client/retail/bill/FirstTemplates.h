#pragma once

#include <QString>

// The report template for a receipt, on a roll of 58 mm. A slip sends the customer to the cashier.
QByteArray firstReport(bool isSlip, bool inBatch, QString shopName);
// Gives them to a new till, for slips on plain paper too. `key` begins the names of their files: XSL810. Files that are
// there stay as they are.
void provideReports(const QString &folder, const QString &key, bool isSlip, const QString &shopName);
