#pragma once

#include "client/query/QueryKind.h"

// 零售欠账管理: who still owes for which bill, until it is paid.
QueryKind creditSales();
