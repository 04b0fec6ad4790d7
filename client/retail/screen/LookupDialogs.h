#pragma once

#include "client/retail/bill/Counter.h"

class Dataset;
class QWidget;
class Session;

// Lets the cashier choose among the articles or batches that fit. `line` is the one being entered: F6 shows all batches
// of its goods. Nothing comes back when she leaves.
std::optional<Values> chooseForLine(QWidget *at, Session &session, const LineChoice &choice, const Dataset &line);

// The same for cards, staff and whatever else a field of the head names.
std::optional<Values> chooseForHead(QWidget *at, Session &session, const Scheme &scheme, const Rows &rows);
