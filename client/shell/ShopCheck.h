#pragma once

#include <QStringList>

class Session;

// What the client can't work without. Refuses a shop without its settings; mends a missing head office; returns what
// the user should know and set right, while the work goes on.
QStringList checkShop(Session &session);
