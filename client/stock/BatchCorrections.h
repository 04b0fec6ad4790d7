#pragma once

#include "client/worksheet/WorkSheetKind.h"

// The batches of a location, corrected by hand until they add up to its stock again.
WorkSheetKind batchCorrection(Session &session, const QString &); // batch by batch
WorkSheetKind batchNumberCorrection(Session &session, const QString &); // what has one number together
