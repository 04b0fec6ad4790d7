#pragma once

#include "client/definitions/Clerk.h"
#include "client/documents/OpenDocument.h"

// What a head box looks up: a partner, a location, a person. One match is taken at once, of several the clerk chooses;
// the other boxes that the row knows are filled with it.
class HeadEntry
{
public:
    HeadEntry(OpenDocument &document, Clerk &clerk)
        : m_document(document)
        , m_clerk(clerk)
    {
    }

    void Edtexit(const QString &box); // something else was typed
    void EdtDblClick(const QString &box); // the list is wanted

private:
    void edit_data_select(const QString &box, const QString &hook);
    void sign(const QString &box);
    void checkPartner();

    OpenDocument &m_document;
    Clerk &m_clerk;
};
