#pragma once

#include "client/promotions/kinds/PromotionKind.h"

// A promotion is made on a sheet of its kind: a head, and the goods that it holds for.
WorkSheetKind schemeSheet(Session &session, const PromotionKind &scheme);
void showNumber(WorkSheet &sheet); // of the promotion under way, in its head
// Those of a stored one as they were, with the names and list prices that the goods have today. The head says what all
// lines have in common, but for the `fresh` fields. Where they differ it is empty: one number will count for all.
void takeLines(WorkSheet &sheet, const QString &table, const Values &scheme, const QStringList &fresh = {});

WorkSheetKind manyBoxesWindow(Session &session);
