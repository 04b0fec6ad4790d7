#pragma once

#include "client/worksheet/WorkSheetKind.h"

// One invoice over goods of posted documents, received from a supplier or issued to a customer.
WorkSheetKind invoices(Session &session);

// Documents that were `chosen` in a table before the sheet was left come back with their partner.
// `purchases` is what the sheet calls them.
void showBegun(WorkSheet &sheet, const QString &chosen, const QString &purchases);
