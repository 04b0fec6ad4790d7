#pragma once

#include "platform/data/Dataset.h"

class Session;

// Deleted master data stays in its table, marked. Refuses to store what a colleague has deleted since it was read.
void refuseDeleted(const Session &session, const Dataset &row, const QString &table, const QString &key);
