#pragma once

#include "platform/widgets/GridColumn.h"

// Stock, costs, sales and margins in the books are without tax, prices and takings with it. Says which of these columns
// are without, where their titles don't: "库存金额、成本单价不含税". Empty when there are none.
QString taxNote(const QList<GridColumn> &columns);
