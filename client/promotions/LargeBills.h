#pragma once

#include "client/worksheet/WorkSheetKind.h"

// What a bill gets that reaches an amount.
WorkSheetKind largeBills(Session &session);
