#pragma once

#include "client/retail/bill/CustomerDisplay.h"
#include "client/retail/bill/TillSettings.h"
#include "client/retail/checkout/OpenPayments.h"
#include "client/retail/checkout/Receipts.h"
#include "platform/data/Dataset.h"
#include "platform/widgets/Page.h"

class Grid;
class QLabel;
class QPushButton;
class Session;

// The cashier finds a priced slip by the end of its number and takes the money for it.
class TLs_huajia_jiesuan : public Page
{
public:
    explicit TLs_huajia_jiesuan(Session &session);

private:
    void makeFinder();
    void makeLists();
    struct Slips
    {
        Rows heads, lines, all;
    };
    QList<Rows> readSlips(const QList<Query> &also = {});
    void showLines(const QString &slip);
    void showLines(const QString &slip, const Rows &lines);
    Slips slipsEndingWith(const QString &digits) const;
    void checkNotStopped(const QString &digits) const;
    void find();
    void findChosen();
    void showFound(const Slips &found);
    void showSums(double listed, double paid);
    void settle();
    QList<Rows> refresh(const QList<Query> &also = {});

    Session &m_session;
    TillSettings m_settings;
    Receipts m_receipts;
    OpenPayments m_payments;
    CustomerDisplay m_display;
    Dataset m_slips, m_lines;
    QString m_shown; // the slip whose lines stand there
    Values m_found; // the slip that will be paid, whichever others are looked at

    FieldGroup *m_fields;
    QPushButton *m_settle;
    Grid *m_slipGrid, *m_grid;
    QLabel *m_number, *m_listed, *m_paid, *m_discount;
};
