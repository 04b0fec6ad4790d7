#pragma once

#include "platform/data/Dataset.h"

#include <QSet>

// What the head of a document says because others have been brought into it: a partner, a clerk, a note, and their
// numbers. Each of them is heard as long as a line of it is there, and the first one before the next. What somebody has
// typed since stays.
class SourceHeads
{
public:
    void hear(Dataset &head, const QString &number, const Values &said);
    void follow(Dataset &head, const Dataset &lines, bool hasLines); // some may have gone
    void leave(Dataset &head); // all of them do

private:
    void state(Dataset &head, bool hasLines);
    std::optional<QString> heard(const QString &box) const;

    struct Source
    {
        QString number;
        Values said;
    };
    QList<Source> m_sources;
    Values m_own; // stood there before the first one
    Values m_stated;
    QSet<QString> m_here; // numbers that lines come from, also those of a draft
};
