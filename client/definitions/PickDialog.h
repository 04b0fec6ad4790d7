#pragma once

#include "client/definitions/Clerk.h"

class Definition;

// Shows the rows of a stored list and lets the user take one, or several. Nothing comes back when she leaves. With the
// definition of a document, columns look as they do in its lines.
QList<Values> pickFromList(
    QWidget *at, Session &session, const PickList &list, const Rows &rows, const Definition *document = nullptr);
