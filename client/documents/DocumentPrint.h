#pragma once

#include "client/documents/OpenDocument.h"
#include "client/shell/Report.h"

class Grid;

// What the templates of a document print, be it open or saved.
struct PrintedDocument
{
    struct Word
    {
        QString name, caption, text;
    };

    const Definition &definition;
    QList<Word> head;
    const Grid *lines; // null for a document without any
};

PrintedDocument printed(OpenDocument &document, const Grid *lines);

// Templates of one type of document; those whose names begin with 冷链运输 print its cold-chain sheet.
enum class Templates { All, Ordinary, ColdChain };

// Whether documents of this type have one: those with which goods travel.
bool hasColdSheet(const Session &session, const Definition &definition);
Report documentReport(Session &session, const PrintedDocument &document, Templates templates);
bool hasColdLines(const Grid *lines); // those whose storage condition begins with 冷
