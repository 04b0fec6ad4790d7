#pragma once

#include "platform/data/Values.h"

class BillHead;
class Dataset;
class Session;
class Tenders;
struct TillSettings;

// A work bill that is ready to be paid: of the till, from a priced slip, or a refund.
struct PayableBill
{
    BillHead &head;
    Dataset &lines;
    Dataset &tenders;
    QString type; // djlx
    QString prefix; // djbs
    bool mayRebate = false;
    QString oldSlip = {}; // the priced slip that it replaces
    QString refundedSale = {}; // djbh
};

// Takes the money and the goods of a bill in one step: the whole sale is in the books, or nothing of it.
class BillPosting
{
public:
    BillPosting(Session &session, const TillSettings &settings, const PayableBill &bill);

    // May be called again after any failure. It never books twice.
    void post(const Tenders &tenders);
    // After a lost connection nobody knows how it went; then this asks the database. Throws as long as it can't be
    // reached.
    bool isUncertain() const { return m_isUncertain; }
    bool isPosted();

private:
    void writeTotals(const Tenders &tenders);
    void backUp() const;
    void postAtOnce();
    void rememberLimits();
    bool isKnownAsPosted();

    Session &m_session;
    const TillSettings &m_settings;
    const PayableBill &m_bill;
    bool m_isUncertain = false;
};
