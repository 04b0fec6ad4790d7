#pragma once

#include "client/worksheet/WorkSheetKind.h"

// One invoice over goods of posted documents, received from a supplier or issued to a customer.
WorkSheetKind invoices(Session &session);
