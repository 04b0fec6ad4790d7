#pragma once

#include "client/worksheet/WorkSheetKind.h"

// Goods that a member gets at a low price only so many times within some days.
WorkSheetKind limitsPerDays(Session &session);
