#pragma once

#include <QString>

// The small display that the customer sees. Items: 初始 clears it, 单价, 应收 and 找零 show an amount.
void ShowCustomerDisplay(const QString &port, QStringView item, const QString &value);
