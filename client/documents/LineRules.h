#pragma once

#include "platform/data/Values.h"

#include <functional>

// Which rules hold for the lines of a document.
struct LineKind
{
    QString type; // djlx
    QString prefix; // djbs

    bool buys() const { return prefix.startsWith(u'J'); }
    bool sells() const { return prefix.startsWith(u'X'); }
    // With a partner outside: prices with tax lead.
    bool trades() const { return buys() || sells(); }
    // So they do on a prescription, and where points are given for an earlier purchase.
    bool isTaxed() const { return trades() || type == QStringLiteral("812") || type == QStringLiteral("889"); }
    bool isPurchase() const { return prefix.startsWith(u"JH"); }
    // Goods that come in lie where the document says, all others where their batch does.
    bool comesIn() const { return QStringView(u"JHG JHA JCL RKD CRK MRB MRC MTE MTF").contains(prefix); }
    // Goods on their way between stores, at cost.
    bool delivers() const { return prefix.startsWith(u'M') && prefix != u"MQH"; }
};

// The numbers of a line, by column. Refuses a column that isn't there.
using LineNumbers = std::function<double(const QString &column)>;

// The columns that follow from a typed one, in an order in which they may be set. Nothing follows from most columns.
Values followingFrom(const LineKind &kind, const QString &column, double typed, const LineNumbers &line);
// Whether something follows, so that the column must hold a number.
bool isComputedFrom(const LineKind &kind, const QString &column);

// The amounts of a finished line, from its quantity and its leading price.
Values finishedAmounts(const LineKind &kind, const LineNumbers &line);
