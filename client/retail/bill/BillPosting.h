#pragma once

#include <QString>
#include <functional>

class Session;
class Tenders;
struct PayableBill;
struct TillSettings;

// Takes the money and the goods of a bill in one step: the whole sale is in the books, or nothing of it.
class BillPosting
{
public:
    BillPosting(Session &session, const TillSettings &settings, PayableBill &bill);

    // May be called again after any failure. It never books twice. `alsoBook` does more in the same step: what was on
    // a card, say.
    void post(const Tenders &tenders, const std::function<void()> &alsoBook = {});
    // After a lost connection nobody knows how it went; then this asks the database. Throws as long as it can't be
    // reached.
    bool isUncertain() const { return m_isUncertain; }
    bool isPosted();

private:
    void writeTotals(const Tenders &tenders);
    void backUp() const;
    void postAtOnce(const std::function<void()> &alsoBook);
    void rememberLimits();
    bool isKnownAsPosted();

    Session &m_session;
    const TillSettings &m_settings;
    PayableBill &m_bill;
    bool m_isUncertain = false;
};
