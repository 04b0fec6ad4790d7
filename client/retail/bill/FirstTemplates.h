#pragma once

#include "platform/reports/Template.h"

// The report template for a receipt, on a roll of 58 mm. A slip sends the customer to the cashier.
QByteArray firstReport(bool isSlip, bool inBatch, QString shopName);
// Whatever somebody has designed also says what customers and inspectors must find: bands of the first template whose
// condition names what the design doesn't have.
ReportTemplate withItsDuties(ReportTemplate design, const QByteArray &first);
// Earlier programs have given each till a file of these. Where nobody has changed it, the template above counts.
void dropUntouchedReports(const QString &folder, const QString &shopName);
