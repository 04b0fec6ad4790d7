#pragma once

#include "client/worksheet/WorkSheetKind.h"

// Members choose gifts for their points.
WorkSheetKind giftExchange(Session &session);
