#pragma once

#include "client/worksheet/WorkSheetKind.h"

// One invoice over amounts of several documents of a partner; nothing is invoiced twice.
WorkSheetKind invoiceRegistration(Session &session);
