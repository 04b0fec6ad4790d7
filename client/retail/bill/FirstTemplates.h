#pragma once

#include <QString>

// Report templates for the receipts of a new till, on a roll of 58 mm. `key` begins the names of their files: XSL810.
// Files that are there stay as they are.
void provideReportTemplates(const QString &folder, const QString &key, const QString &shopName);
// The same where slips are priced: they send the customer to the cashier, on plain paper too.
void provideSlipTemplates(const QString &folder, const QString &key, const QString &shopName);
