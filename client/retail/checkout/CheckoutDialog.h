#pragma once

#include "client/retail/bill/BillPosting.h"
#include "client/retail/bill/CustomerDisplay.h"
#include "client/retail/bill/PayableBill.h"
#include "client/retail/bill/Tenders.h"
#include "client/retail/checkout/PayWay.h"
#include "platform/widgets/Dialog.h"

class ChoiceField;
class Grid;
class NumberField;
class QLabel;
class QPushButton;

// Takes the money for a work bill and posts it. Accepted: the bill is sold.
class TLs_Pos_ShouKuan : public Dialog
{
public:
    TLs_Pos_ShouKuan(QWidget *at, Session &session, PayableBill &bill, CustomerDisplay &display);

    int exec() override;
    const Tenders &tenders() const { return m_tenders; }

protected:
    void showEvent(QShowEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;
    void reject() override;
    bool eventFilter(QObject *object, QEvent *event) override;

private:
    QWidget *makeBand();
    QWidget *makeChoice();
    void makeGrid();
    QWidget *makeResults();
    void offerRewards();
    int chosenWay() const; // -1: none
    QString methodNumbered(const QString &number) const; // the book of a row
    void requireWay();
    void takeChosenWay();
    void settleTenders();
    bool askForTheRest();
    void sayRest();
    void checkRebate(double rebate);
    void takeRebate();
    std::optional<QVariant> takeTyped(const QString &column, const QVariant &typed);
    void findWays();
    double takeWith(const QString &method, double amount, double (PayWay::*take)(double));
    void forEachWay(const std::function<void(PayWay &way, double amount)> &work);
    void pay();
    void showAmounts();

    Session &m_session;
    PayableBill &m_bill;
    CustomerDisplay &m_display;
    Tenders m_tenders;
    BillPosting m_posting;
    std::map<QString, std::unique_ptr<PayWay>> m_ways; // by jsfsid; those that ask for more than an amount

    ChoiceField *m_wayField;
    NumberField *m_rebateField;
    Grid *m_grid;
    QPushButton *m_confirm;
    QLabel *m_due, *m_roundOff, *m_remark, *m_tendered, *m_change;
    QString m_way; // last chosen, as its list says it
    bool m_isPaying = false; // CheckoutRunning
};
