#pragma once

#include "client/retail/bill/BillPrice.h"

class Session;
class Values;

// A sale of which something comes back. It pays back what was paid less the price of what stays, by the offers that
// have priced the sale. One that has kept none gives back what was paid for the pieces.
class SaleToRefund
{
public:
    using Pieces = QMap<int, double>; // by line of the sale

    SaleToRefund(const Session &session, const QString &slip);

    // What must come back, too: gifts, and what was only sold together with something else.
    Pieces unearned(const Pieces &back) const;

private:
    friend struct OpenRefund;
    struct Line
    {
        int number = 0;
        QString name = {};
        double paid = 0; // for one piece
        int kind = 0;
        bool isGift = false; // added by an offer
        Item item = {}; // what earlier refunds have left
    };
    BillPrice price(const Pieces &back) const; // of the rest
    double worth(const Pieces &back) const;

    QList<Line> m_lines;
    std::optional<Terms> m_terms;
};

// The bill that pays back the goods on this workstation's list. Throws when something else must come back with them.
struct OpenRefund
{
    OpenRefund(Session &session, const Values &known);

    QString lshh;
    double heldBack = 0; // of what was paid for them, because what stays costs more alone
};
