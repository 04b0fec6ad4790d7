#pragma once

#include "client/chooser/ChooserKind.h"
#include "client/definitions/Clerk.h"
#include "client/documents/OpenDocument.h"

// What a command of a document's toolbar does, or the hook of a head box that opens the same. It gets the document with
// its head, lines and totals, the person at it, and what follows the beginning of its name: TQ_JHF of dj_tiqu_TQ_JHF,
// else the box that asks.
using DocumentCommand = std::function<void(OpenDocument &document, Clerk &clerk, const QString &code)>;

// By its whole name, or by the beginning of names that go on with a code; that one ends in "_". Every area adds its own
// when the program starts.
void addDocumentCommand(const QString &name, const DocumentCommand &command);

// False when nobody has added it.
bool runDocumentCommand(const QString &name, OpenDocument &document, Clerk &clerk, const QString &box = {});
