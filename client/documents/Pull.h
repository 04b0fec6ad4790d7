#pragma once

#include "client/documents/OpenDocument.h"
#include "client/shell/Scheme.h"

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

// A stored way to bring other documents into the open one: what can be chosen, and what comes along.
class PullScheme
{
public:
    PullScheme(OpenDocument &document, const QString &code); // refuses an unknown one

    Rows list() const;
    // Head and lines of the document in that row of the list. Its lines follow those that are there.
    void pull(const Values &chosen, const CopyRules &rules = {});

private:
    void addLines(const Rows &lines);
    StatementValues names() const;

    OpenDocument &m_document;
    QString m_list, m_head, m_lines;
};
