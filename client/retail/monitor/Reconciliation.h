#pragma once

#include "platform/data/Values.h"

#include <functional>

class Grid;
class QWidget;
class Session;

// A list of what was taken by each tender after `last` and before `taking`, numbers of taking_serial.
using TakingsOf = std::function<const Grid &(const Values &run)>;

// 收款对账单: what was taken since the last one was printed. Each is written down with its period.
void printReconciliation(QWidget *at, Session &session, const TakingsOf &takings);
void designReconciliation(QWidget *at, Session &session, const TakingsOf &takings);
