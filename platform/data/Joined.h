#pragma once

#include "platform/data/Errors.h"

#include <QList>
#include <QPair>

// Two people have the same text open. What one was `shown` she has `typed` over, and a colleague has stored `now`.
// Throws RowChanged when both have changed it, and not to the same.
QString joined(const QString &shown, const QString &typed, const QString &now);

// Says what a colleague has changed: from each first text to the second one.
RowChanged changedByOthers(const QList<QPair<QString, QString>> &texts);
