#pragma once

#include "platform/widgets/TotalsPanel.h"

class Definition;
class Session;

// What stands below the lines of a document: the amount in words at the left, the totals at the right.
QList<Total> shownTotals(const Session &session, const Definition &definition);
