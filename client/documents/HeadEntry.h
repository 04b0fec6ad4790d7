#pragma once

#include "client/definitions/LookUp.h"
#include "client/documents/OpenDocument.h"

// What happens while the head of a document is filled in: lists, commands and signatures that its boxes open, and what
// speaks against the partner.
class HeadEntry
{
public:
    HeadEntry(OpenDocument &document, Clerk &clerk)
        : m_document(document)
        , m_clerk(clerk)
        , m_lookUp(document.session(), document.definition(), document.head(), clerk)
    {
    }

    void typed(const QString &box); // something else was typed
    void wanted(const QString &box); // the list is wanted

private:
    bool runCommand(const QString &box, const QString &hook);
    void remember();
    void finish(const QString &box);
    void followPlace();
    void sign(const QString &box);
    void checkPartner();

    OpenDocument &m_document;
    Clerk &m_clerk;
    HeadLookUp m_lookUp;
    QString m_partner, m_place; // for which the lines were chosen
    QString m_refused; // a partner who isn't traded with
};
