#pragma once

#include "client/retail/bill/BillPrice.h"

#include <QSet>

class Session;
class Values;

// A sale of which something comes back. What stays costs what it would have cost alone, by the offers that have priced
// the sale, whichever of several equal pieces comes back.
class SaleToRefund
{
public:
    struct Line
    {
        int number = 0;
        Item item = {}; // as it was sold
        double back = 0; // pieces that earlier refunds have taken
        bool isGift = false; // added by an offer
    };
    using Pieces = QMap<int, double>; // by line

    SaleToRefund(const QList<Line> &lines, const Terms &terms, double rebate);

    struct Rest
    {
        double price = 0; // without its part of the rebate
        QMap<QString, double> prices = {}; // the same by article
        QMap<QString, double> limited = {}; // pieces by article that count for what members get only so often
    };
    Rest without(const Pieces &back) const;

private:
    QList<Item> staying(const Pieces &back) const;

    QList<Line> m_lines;
    Terms m_terms;
    double m_rebate;
    bool m_isEarned; // the rebate, as a large bill, and none that the cashier has given
    double m_worth; // of all that was sold
    QSet<int> m_declined = {}; // priorities of further ones that the customer was offered
};

// The bill that pays back the goods on this workstation's list. Throws when what stays costs more than it did with
// them.
struct OpenRefund
{
    OpenRefund(Session &session, const Values &known);

    QString serial;
    double heldBack
        = 0; // of what was paid for them: what stays costs more alone, or equal goods have brought more before
    bool isLast = false; // nothing stays
};
