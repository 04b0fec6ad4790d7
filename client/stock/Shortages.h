#pragma once

#include "client/chooser/ChooserKind.h"
#include "client/worksheet/WorkSheetKind.h"

// Goods that a store lacks, reported to those who order them.
WorkSheetKind shortages(Session &session, const QString &reportCode);

// Those that nobody has taken up yet; they can be deleted.
ChooserKind openReports(Session &session);
