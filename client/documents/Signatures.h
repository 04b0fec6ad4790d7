#pragma once

#include "client/documents/OpenDocument.h"

// Boxes that only a signature fills. What an earlier stage has signed can't be signed again: its definition has no
// hook.
bool isSignature(const Rows::Row &box);

// A signature box or its day.
bool belongsToSignature(const Definition &definition, const QString &box);

// Boxes that have been signed in the open document.
QStringList ownSignatures(const OpenDocument &document);

// A signature stands for what was there when it was given. After a change, or when somebody else takes the document up,
// whoever answers for it now signs again.
void dropOwnSignatures(OpenDocument &document);

// Which papers of the firm or drug that an approval is about have ended; empty when none has.
QString endedPapers(const OpenDocument &document);
