#pragma once

#include "client/worksheet/WorkSheetKind.h"

// Asks another store for the goods of a class that have to be ordered.
WorkSheetKind requisition(Session &session, const QString &classCode, const QString &className);
