#pragma once

#include "client/basedata/MasterListKind.h"
#include "client/worksheet/WorkSheetKind.h"

// What each of the staff gets every month.
MasterListKind payMaster(Session &session);

// The pay of one month. Two windows work on it: its items, and the shares that people have in their sales.
enum class PayColumns { Items, Shares };
WorkSheetKind paySheet(Session &session, PayColumns columns);
