#pragma once

#include <QString>

// The drawer hangs on the receipt printer and opens when that one gets the right bytes. Nothing comes back.

void OpenCashDrawerByPrinter(); // on the default printer; without one nothing happens
void OpenCashDrawerPort(const QString &port); // LPT1, a device or file; refuses when it doesn't answer
