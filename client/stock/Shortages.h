#pragma once

#include "client/worksheet/WorkSheetKind.h"

// Goods that a store lacks, reported to those who order them.
WorkSheetKind shortages(Session &session, const QString &reportCode);
