#pragma once

#include "client/promotions/kinds/Tariff.h"

// All that prices hang on besides the goods.
struct Terms
{
    Buyer buyer = {};
    bool lowestMemberPriceWins = false;
    bool givesPartsOfGifts = true;
    QMap<QString, Article> articles = {};
    QList<LargeBill> largeBills = {};
};

// Pieces of an item at one price.
struct Priced
{
    qsizetype item = 0;
    double pieces = 0;
    double price = 0;
    double listPrice = 0;
    int kind = ListPrice;
    QString text = {};
    bool isMade = false; // by the cashier
    double limited = 0; // of the pieces: members get them only so often at this price
    bool isRebated = true; // it counts for a large bill

    double worth() const;
};

struct BillPrice
{
    QList<Priced> lines; // in the order of the items; one whose pieces cost otherwise by different rules has several
    QList<Priced> gifts; // that the offers add; their item is the last that was bought
    QMap<QString, Tariff> tariffs; // by article
    QList<Rebate> rebates; // that it has earned as a large bill: of several the last one counts

    double worth() const; // of the lines
};

// What a bill costs. The same goods cost the same, in whatever order they came and in how many lines.
BillPrice priceOf(QList<Item> items, const Terms &terms);

double usualPrice(const Article &article, const Buyer &buyer); // when nothing is on offer
// Neither card nor cashier changes the price of these.
bool isFixed(int kind);
