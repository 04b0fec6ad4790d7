#pragma once

#include "client/promotions/kinds/Tariff.h"

// Pieces of an article that lie together on the counter.
struct Item
{
    QString article;
    double pieces = 1;
    std::optional<double> price = {}; // that the cashier has made; 0: a present
    QString bundle = {}; // the scheme that brought them
    bool isOpen = false; // nobody has said how many
};

// All that prices hang on besides the goods.
struct Terms
{
    Buyer buyer = {};
    QString time = {}; // yyyy-mm-ddHH:MM:SS
    bool lowestMemberPriceWins = false;
    bool givesPartsOfGifts = true;
    QMap<QString, Article> articles = {};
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
    double limited = 0; // of the pieces: members get them only so often at this price

    double worth() const;
};

struct BillPrice
{
    QList<Priced> lines; // in the order of the items; one whose pieces cost otherwise by different rules has several
    QList<Priced> gifts; // that the offers add; their item is the last that was bought
    QMap<QString, Tariff> tariffs; // by article
};

// What a bill costs. The same goods cost the same, in whatever order they came and in how many lines.
BillPrice priceOf(QList<Item> items, const Terms &terms);

double usualPrice(const Article &article, const Buyer &buyer); // when nothing is on offer
// Neither card nor cashier changes the price of these.
bool isFixed(int kind);
