#pragma once

#include "client/definitions/Clerk.h"
#include "client/documents/OpenDocument.h"

// Saves and posts the open document. What speaks against it is told before anything is written; the database then does
// everything from the number to the last copy in one call, so that after a failure the document stands as it was typed
// and nothing is posted.
class SaveRoute
{
public:
    SaveRoute(OpenDocument &document, Clerk &clerk);

    QString save(); // its number; refusals show where something is wrong

private:
    QString checkAndStore();
    void check();
    void checkPartnerAndPlace();
    void checkRequired();
    void checkDates();
    void checkPayment();
    void checkLines();
    void checkPoints();
    QString whereTyped(const QString &column) const;
    void verify();
    void checkDraft();

    void checkChangedAlone();
    QString storeSigned();
    QString store();

    [[noreturn]] void refuseAt(const QString &box, const QString &text, const QString &title = {}) const;
    Values ofDocument(const Values &more = {}) const;

    OpenDocument &m_document;
    const Definition &m_definition;
    Session &m_session;
    Database &m_database;
    Clerk &m_clerk;
};
