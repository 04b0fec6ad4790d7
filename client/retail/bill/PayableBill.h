#pragma once

#include "platform/data/Dataset.h"

// A work bill that is ready to be paid: of the till, from a priced slip, or a refund.
struct PayableBill
{
    PayableBill(Database &database, const QString &lshh); // as it now stands in the work tables
    void storeHead(Database &database, const Values &totals);

    QString lshh() const { return head.text(u"lshh"); }
    QString djbh() const { return head.text(u"djbh"); }
    double sum(QStringView column) const; // of the lines

    Dataset head, lines, tenders; // of tmp_pos_mast, tmp_pos_mxls, tmp_pos_jels
    QString function = {}; // of the menu, whose rights count when something is taken off
    QString refundedSale = {}; // djbh: where the money came from goes back
};

// In the same step as the sale or the slip: nobody else may use the prescription, if some of its goods are still here.
void closePrescription(Database &database, const PayableBill &bill);
