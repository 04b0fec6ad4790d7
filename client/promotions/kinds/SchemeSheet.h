#pragma once

#include "client/promotions/kinds/PromotionKind.h"

// A promotion is made on a sheet of its kind: a head, and the goods that it holds for.
WorkSheetKind schemeSheet(Session &session, const PromotionKind &scheme);
void showNumber(WorkSheet &sheet); // of the promotion under way, in its head

WorkSheetKind manyBoxesWindow(Session &session);
