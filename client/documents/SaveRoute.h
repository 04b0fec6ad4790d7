#pragma once

#include "client/documents/Clerk.h"
#include "client/documents/OpenDocument.h"

// Saves and posts the open document. What speaks against it is told before anything is written; then everything from
// the number to the last copy is one transaction, so that after a failure the document stands as it was typed and
// nothing is posted.
class SaveRoute
{
public:
    SaveRoute(OpenDocument &document, Clerk &clerk);

    QString save(); // its number; refusals show where something is wrong

private:
    void check();
    void checkPartnerAndPlace();
    void checkRequired();
    void checkPayment();
    void checkLines();
    void verify();

    void write();
    void replaceOld();
    void completeHead();
    void setHead(const QString &field, const QString &value, const QString &caption = {});
    void sortLines();
    void post(const QString &function);
    void checkLedger();
    void copyHead(const QString &table);
    void copyLines(const QString &table);
    void markReversed();

    [[noreturn]] void refuseAt(const QString &box, const QString &text, const QString &title = {}) const;
    bool isReversal() const { return !m_document.chonghong_djbh.isEmpty(); }
    // A reversal becomes further lines of the reversed document; its own number stands beside them.
    const QString &storedNumber() const { return isReversal() ? m_document.chonghong_djbh : m_number; }
    Values ofDocument(const Values &more = {}) const;
    QStringList steps(QStringView kind) const; // of the type's route

    OpenDocument &m_document;
    const Definition &m_definition;
    Session &m_session;
    Database &m_database;
    Clerk &m_clerk;
    Rows m_route;
    QString m_number;
    QString m_stage; // what is under way, for the error log
};
