#pragma once

#include "client/retail/bill/SoldBill.h"

class QWidget;

// Paper and drawer for every retail bill: open on a screen, handed over as a slip, sold, or given back.
class Receipts
{
public:
    // `type`: of the bills that are made here, 810 say. The last bill is the till's last one of them.
    Receipts(QWidget *at, Session &session, const TillSettings &settings, const QString &type);

    // After the money was taken, or the slip handed over: the drawer, a question, the paper. What fails is only said,
    // because the bill is done.
    void handOut(const SoldBill &bill, const std::function<void(const QString &text)> &say);

    // Once more, and the paper says so.
    void printLast();
    void printNumbered(const QString &digits, const QString &day); // the one whose 小票号 ends so; none: the last one
    // From anywhere: who has no till needs no right to it. Only herbs make a batch.
    void printAgain(const SoldBill &bill, bool wantsBatch = false);

    void design(const SoldBill &bill, bool inBatch = false);
    void openDrawer();

private:
    void print(const SoldBill &bill, bool wantsBatch);
    void printCopy(SoldBill bill, bool wantsBatch);
    QString screen() const; // where its bills are made
    void checkMayPrintAgain() const;

    QWidget *m_at;
    Session &m_session;
    const TillSettings &m_settings;
    const QString m_type;
};

// What follows when a bill is done. Where the server is lost there, nobody takes or gives the money twice.
void afterPayment(const std::function<void()> &work);
