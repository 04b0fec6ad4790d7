#pragma once

#include <QString>

class Session;
class Tenders;
struct PayableBill;

// Takes the money and the goods of a bill in one step, a function of the database: the whole sale is in the books, or
// nothing of it.
class BillPosting
{
public:
    BillPosting(Session &session, PayableBill &bill);

    // Writes down how the bill is to be paid, and refuses one that can't be posted.
    void prepare(const Tenders &tenders);
    // May be called again after any failure. It never books twice.
    void post(const Tenders &tenders);
    // The same for a bill that was prepared before the program ended.
    void postPrepared();
    // After a lost connection nobody knows how it went; then this asks the database. Throws as long as it can't be
    // reached.
    bool isUncertain() const { return m_isUncertain; }
    bool isPosted();

private:
    void backUp() const;
    bool isKnownAsPosted();

    Session &m_session;
    PayableBill &m_bill;
    bool m_isUncertain = false;
};
