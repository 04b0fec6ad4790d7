#pragma once

#include "client/retail/bill/PriceRules.h"
#include "platform/data/Dataset.h"

class Session;
struct TillSettings;

// The head of an open bill: who sells, who buys. Fields of the screen write into its row; what they say is checked each
// time a line begins and before the bill is paid.
class BillHead
{
public:
    // `fields`: those that the screen has, in their order.
    BillHead(Session &session, const TillSettings &settings, const QStringList &fields);

    Dataset &row() { return m_row; }
    QString lshh() const { return m_row.text(u"lshh"); }
    QString djbh() const { return m_row.text(u"djbh"); }
    const QStringList &fields() const { return m_fields; }
    const Buyer &buyer() const { return m_buyer; }
    const QString &sellerId() const { return m_sellerId; }
    const QString &sellerName() const { return m_sellerName; }
    double copies() const { return std::max(1.0, m_row.number(u"copys")); }

    void open(const QString &lshh);
    void greet(); // fills in who sells here, for a fresh bill
    void check(); // throws FieldRefused
    void checkCard();
    void store(); // what is only known now, and what the fields say

    int shift = 0; // guard_sn

private:
    void checkSeller();
    void checkTeam();
    void checkDoctor();

    Session &m_session;
    const TillSettings &m_settings;
    QStringList m_fields;
    Dataset m_row;
    Buyer m_buyer;
    QString m_sellerId, m_sellerName;
};
