#pragma once

#include "platform/data/Database.h"

class Definition;

// By what reports call a value of the head: each document has some, its definition names the others.
QString headCaption(const Definition &definition, const QString &field);

bool isSum(const Rows::Row &box); // stands below the lines, and is worked out from them

// What stands there, by name: sums as numbers, amounts in words. `lines` is what follows the word "from".
Values totalsOf(Database &database, const Definition &definition, const QString &lines, const Values &values);
Query askTotals(const Definition &definition, const QString &lines, const Values &values); // together with more
Values totalsIn(const Rows &answer, const Definition &definition);
