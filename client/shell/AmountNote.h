#pragma once

#include "platform/widgets/GridColumn.h"

// What the titles of these columns don't say. Stock, costs, sales and margins in the books are without tax, prices and
// takings with it: "库存金额、成本单价不含税". And a sale keeps the cost that it had when it was booked; what a later
// receipt or price makes of it stands in the ledger only. Empty when there is nothing to say.
QString amountNote(const QList<GridColumn> &columns);
