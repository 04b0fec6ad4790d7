#pragma once

#include "client/documents/SavedDocuments.h"

// A saved document before somebody changes it. Others may have checked and signed it, so the log keeps what stood
// there.
class ChangedDocument
{
public:
    ChangedDocument(Session &session, const QString &type, const QString &number);

    void log() const; // what is different by now

private:
    struct State
    {
        Values head;
        Rows lines;
    };
    State state() const;
    QString lineNotes(const Rows &now) const;

    Session &m_session;
    SavedDocuments m_saved;
    QString m_number;
    State m_before;
};
