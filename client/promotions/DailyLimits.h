#pragma once

#include "client/worksheet/WorkSheetKind.h"

// Goods that each member gets at a low price, up to a quantity a day.
WorkSheetKind dailyLimits(Session &session);
