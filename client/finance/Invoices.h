#pragma once

#include "client/worksheet/WorkSheetKind.h"

// One invoice over goods of posted documents, received from a supplier or issued to a customer.
WorkSheetKind invoices(Session &session);

// Documents that were `chosen` in a table before the sheet was left come back with their partner.
// `purchases` is what the sheet calls them.
void showBegun(WorkSheet &sheet, const QString &chosen, const QString &purchases);

// The `other` window that records invoices has books of its own. Asks about those of these documents that it has
// invoiced already; throws Refused when they stay there.
void allowSecondInvoice(WorkSheet &sheet, const QString &other, const QStringList &documents);
