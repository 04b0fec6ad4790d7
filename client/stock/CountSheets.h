#pragma once

#include "client/worksheet/WorkSheetKind.h"

// A count goes through three windows: the sheet is made from the stock of a location, counted, perhaps by several at
// once, and posted.
WorkSheetKind newCount(Session &session, const QString &reportCode);
WorkSheetKind countEntry(Session &session, const QString &reportCode);
WorkSheetKind countPosting(Session &session, const QString &reportCode);

// Shops go on selling: the count that is typed into the current line, on a sheet of either kind, is held against the
// stock of this moment.
void holdAgainstStock(WorkSheet &sheet);
