#pragma once

#include "platform/data/Values.h"

class Database;

// Calls a function that judges what is being keyed in. What comes back is a notice, empty when there is nothing to
// tell.
QString judgement(Database &database, const QString &function, const Values &values);

// Of a line, for a function that declares inputs named like its columns. Empty ones are left to their defaults.
Values knownValues(const Values &values);
