#pragma once

#include "client/retail/checkout/MobilePayment.h"
#include "platform/data/Database.h"

#include <QSet>
#include <map>

class Receipts;
struct TillSettings;

// Payments by phone that a till has left open, because nobody answered or the program ended: it asks on, gives back
// what pays for nothing, and lets the cashier finish a bill whose money is there.
class OpenPayments
{
public:
    OpenPayments(QWidget *at, Session &session, const TillSettings &settings, Receipts &receipts);

    std::function<bool()> mayAsk; // the cashier, just now
    std::function<void(const QString &text)> say;
    std::function<void()> onPosted = [] {}; // a bill, or a refund, that no checkout has finished

    void look(); // every 30 seconds by itself
    void endShift(); // also those that nobody has paid in time; what is left is told

private:
    Query openOnes() const;
    Rows open() const;
    bool isUndecided() const; // at the provider
    void follow(const MobileOrder &order);
    void giveBack(const QString &number);
    void finish(const Rows::Row &row);
    void post(const QString &serial);
    void settleByHand(const QString &number, const QString &payment);

    QWidget *m_at;
    Session &m_session;
    const TillSettings &m_settings;
    Receipts &m_receipts;
    std::map<QString, std::shared_ptr<MobilePayment>> m_followed;
    QSet<QString> m_postponed; // by the cashier
    QTimer m_clock;
    bool m_isEnding = false; // the shift: questions come together
};
