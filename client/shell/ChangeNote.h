#pragma once

#include "platform/data/Dataset.h"

class Session;

// For the operation log: which fields of a record were changed, from what into what. Empty when none were.
QString changeNote(const Session &session, const QString &table, const QList<Dataset::Change> &changes);
