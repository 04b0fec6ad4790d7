#pragma once

#include <QString>

class Session;

// What to ask whoever changes a card's points by more at once than the shop finds usual; empty for less.
QString doubtOfPoints(const Session &session, const QString &caption, double points);
