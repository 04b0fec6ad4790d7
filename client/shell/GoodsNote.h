#pragma once

#include "platform/data/Values.h"

// What stood on a bill or document that is gone now, for the log, or is to come back: goods, pieces and what they came
// to.
QString goodsNote(const QList<Values> &lines);
