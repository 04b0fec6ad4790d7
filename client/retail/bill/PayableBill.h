#pragma once

#include "platform/data/Dataset.h"

class Tenders;

// A work bill that is ready to be paid: of the till, from a priced slip, or a refund.
struct PayableBill
{
    // As it now stands in the work tables. What is `also` asked comes with it.
    PayableBill(Database &database, const QString &serial, const QList<Query> &also = {});

    QString serial() const { return head.text(u"lshh"); }
    QString number() const { return head.text(u"djbh"); }
    double sum(QStringView column) const; // of the lines

    // Takes these into the head, and says them as the database's functions want to know them.
    QString keep(const Values &totals);
    Values paidWith(const Tenders &amounts); // the same for all of its payment

    Dataset head, lines, tenders; // of tmp_pos_mast, tmp_pos_mxls, tmp_pos_jels
    Rows ways; // the account books of the tenders
    QList<Rows> answers; // to what was asked besides
    QString function = {}; // of the menu, whose rights count when something is taken off
    bool takesCard = false; // its screen does, when the customer shows one only now
    QString refundedSale = {}; // djbh: where the money came from goes back
};
