#pragma once

#include "client/retail/bill/BillPrice.h"
#include "platform/data/Database.h"

#include <QJsonObject>

struct RetailProfile;
class Session;

// What the prices of a bill hang on, read once for each article: until the shop changes something, another day begins
// or somebody else buys. What runs when the bill begins holds for all of it.
class BillTerms
{
public:
    BillTerms(const Session &session, const RetailProfile &profile);

    void begin(); // another bill
    void forget(); // other bills may have used up what members get at a low price
    // What know() will ask of the article that is scanned, when it comes together with the article itself.
    Query offersOf(const QString &code, const Buyer &buyer) const;
    void hear(const Rows &offers);
    void know(const QSet<QString> &articles, const Buyer &buyer); // asks for those that it doesn't know yet
    bool hasChanged() const { return m_hasChanged; } // by the shop, since the bill was last written
    void settle() { m_hasChanged = false; }
    const Terms &terms() const { return m_terms; }
    const Terms &before() const { return m_before; } // the shop changed them

    // With a sale, for its refunds, and what it has earned as a large bill. Nothing when all cost what it always does.
    QString kept(const BillPrice &bill) const;
    static Terms read(const QJsonObject &kept);

private:
    Query offers(const QString &articles, const Buyer &buyer, const Values &more) const;

    const Session &m_session;
    QJsonObject m_said; // as the database says it, and kept()
    Terms m_terms; // the same
    Terms m_before;
    bool m_isRead = false; // into m_terms
    int m_edition = 0; // of the shop's offers
    bool m_hasChanged = false;
};
