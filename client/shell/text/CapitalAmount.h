#pragma once

#include <QString>

// An amount as it stands on invoices and receipts: 1234.5 is 壹仟贰佰叁拾肆元伍角整.
QString MoneyToChineseCapital(double amount);
