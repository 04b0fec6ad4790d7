#pragma once

#include "client/definitions/Clerk.h"

class Definition;

// Shows the rows of a stored statement and lets the user take one, or several. Nothing comes back when she leaves.
// Columns look as they do in the document's own lines.
QList<Values> pickFromList(
    QWidget *at, Session &session, const Definition &document, const PickList &list, const Rows &rows);
