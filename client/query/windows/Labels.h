#pragma once

#include "client/worksheet/WorkSheetKind.h"

// 商品价签打印: one list of labels for the whole shop.
WorkSheetKind priceLabels(Session &session);
