#pragma once

#include "client/definitions/Clerk.h"
#include "client/documents/OpenDocument.h"

#include <functional>

// How values from elsewhere enter the open document: by equal names. Whatever they bring, a document keeps its own
// number, day, author and level, and a line its own keys.
struct CopyRules
{
    QStringList keptBoxes = {}; // further head boxes that stay as they are
    QList<std::pair<QString, QString>> renamed = {}; // columns that fill one of another name
};

void copyHead(OpenDocument &document, const Values &source, const CopyRules &rules = {});
// Into the current line. Of several values for one column the first counts.
void copyLine(Dataset &line, const Values &source, const CopyRules &rules = {});

// How chosen lines enter the open document.
struct PullRules
{
    CopyRules copy = {};
    QStringList turned = {}; // line columns that change their sign
    bool replaces = true; // the lines that are there go
    QString source = {}; // whose lines they are: what its head says holds as long as one of them is here
    bool isAnother = false; // a document of its own, a draft say, and not what the open one goes on from
    QString reverses = {}; // the posted document whose lines they take back
    bool keepsIds = false; // a saved document that is changed keeps its lines, whatever is typed into them
    std::function<void()> also = {}; // more in the same transaction: a lock on the source, marks of the document
};

// Behind the lines that are there. They show with document.readLines().
void addLines(OpenDocument &document, const QList<Values> &lines, const PullRules &rules = {});

// All of it or nothing; without a head it is gone. Asks only before typed lines go: the others were complete where they
// come from, and the save checks them all.
void pullInto(
    OpenDocument &document, Clerk &clerk, const Values &head, const QList<Values> &lines, const PullRules &rules = {});
