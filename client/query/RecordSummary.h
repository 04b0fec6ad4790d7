#pragma once

#include "platform/data/SideQuery.h"

class Grid;
class QWidget;
class Session;

// Lets the user group the rows of a grid by some columns, and add up or average others. `question` has given the rows,
// `exportRight` is the function of the menu whose rights count.
void summarize(
    QWidget *at, Session &session, const Grid &grid, const SideQuery::Question &question, const QString &exportRight);
