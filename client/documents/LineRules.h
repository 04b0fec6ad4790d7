#pragma once

#include "platform/data/Values.h"

#include <functional>

// Which rules hold for the lines of a document: what S_BillPosting says about its type.
struct LineKind
{
    explicit LineKind(const Values &rule);

    QString type, partner, movement, takes, failed;
    bool comesIn, isReturn, takesExpired, collects, guardsCost, discounts, promotes, requests, goesBothWays;

    bool isPurchase() const { return partner == u"supplier"; }
    bool buys() const { return isPurchase() || partner == u"own"; }
    bool sells() const { return partner == u"customer"; }
    bool trades() const { return buys() || sells(); }
    // Between stores.
    bool isInternal() const { return partner == u"store"; }
    // Goods on their way there, at cost.
    bool delivers() const { return isInternal() && !requests; }
    // Prices with tax lead: with a partner outside, on a prescription, and where points are given for an earlier
    // purchase.
    bool isTaxed() const { return trades() || type == QStringLiteral("812") || movement == u"points"; }
    // What is held, or lies where nothing is sold, only goes back, elsewhere or to waste.
    bool takesGoodOnly() const { return takes == u"sale"; }
    bool isInspected() const { return !failed.isEmpty(); }
    bool rejects() const { return failed == u"rejected"; } // also a part of a line
};

// The numbers of a line, by column. Refuses a column that isn't there.
using LineNumbers = std::function<double(const QString &column)>;

// The columns that follow from a typed one, in an order in which they may be set. Nothing follows from most columns.
Values followingFrom(const LineKind &kind, const QString &column, double typed, const LineNumbers &line);
// Whether something follows, so that the column must hold a number.
bool isComputedFrom(const LineKind &kind, const QString &column);

// The amounts of a finished line, from its quantity and its leading price.
Values finishedAmounts(const LineKind &kind, const LineNumbers &line);

// A line that doesn't say by their codes which pieces it has: a part of another one, or other goods than before.
Values withoutCodes();

double taxedCost(const LineNumbers &line);
