#pragma once

#include "client/documents/OpenDocument.h"
#include "client/shell/Report.h"

class Grid;

// Templates of one type of document; those whose names begin with 冷链运输 print its cold-chain sheet.
enum class Templates { All, Ordinary, ColdChain };

// The open document as its templates print it: the lines, or those kept cold, and every head value. `lines` is null for
// a document without any.
Report documentReport(OpenDocument &document, const Grid *lines, Templates templates);
bool hasColdLines(OpenDocument &document); // those whose storage condition begins with 冷
