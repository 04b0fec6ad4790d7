#pragma once

#include "platform/data/Rounding.h"

#include <QMap>
#include <QStringList>
#include <algorithm>
#include <cmath>
#include <functional>
#include <limits>
#include <optional>

// What a line's price comes from, as stored with it (youxj).
enum PriceKind {
    ListPrice = 0,
    TimeLimited = 1,
    QuantityLimited = 2,
    BuyAndGet = 3,
    Bundle = 4,
    SpendAndGet = 5,
    MemberPrice = 6,
    BuyAndSave = 7,
    EverySecondHalf = 8,
    ManyBoxes = 95,
    MemberLimit = 96,
    DoctorPrice = 97,
    Gift = 98,
    SpecialPrice = 99,
};

// A promotion of an article that runs; what quantity, amount and price mean depends on its kind.
struct Promotion
{
    int kind = 0;
    double price = 0;
    double quantity = 0;
    double amount = 0;
    double gift = 0; // units for each `quantity` bought
    double rate = 100; // percent
    QString name = {};
};

// Members pay `price` for so many, on one day or within some.
struct Limit
{
    int days = 0;
    double quantity = 0;
    double price = 0;
    double bought = 0; // meanwhile, in other bills
    QString lastBought = {};
};

struct BundlePart
{
    double pieces = 0; // in one bundle
    double price = 0;
};

// An article as it is sold to one buyer today, and what is on offer for it.
struct Article
{
    double listPrice = 0;
    double memberPrice = 0; // 0: members pay the list price
    double dayPrice = 0; // for members, when this is their day
    bool joinsCardRate = false;
    bool isSpecial = false;
    bool isHerb = false;
    QList<Promotion> promotions = {}; // the lowest kind first, of each kind the newest
    std::optional<Limit> dayLimit = {}, daysLimit = {};
    QMap<QString, QMap<QString, BundlePart>> bundles = {}; // all parts, by scheme and article
    std::optional<double> most = {}; // pieces that one bill may have, gifts included, by law or by what is in stock
    std::optional<double> rebatedFrom = {}; // at this price or more it counts for a large bill; none: never
};

// Pieces of an article that lie together on the counter.
struct Item
{
    QString article;
    double pieces = 1;
    std::optional<double> price = {}; // that the cashier has made; 0: a present
    QString bundle = {}; // the scheme that brought them
    bool isOpen = false; // nobody has said how many
    double rate = 100; // of the list price that it costs at most: a discount on the whole bill
    bool ignoresCard = false; // it lay there before the customer showed the card, and costs what it did
};

struct Buyer
{
    QString cardId = {}; // empty: no member
    double rate = 100; // of the card, percent
    QString level = {}; // of the member: name@column of the price
    std::optional<double> doctorRate = {}; // of the doctor who prescribed herbs, percent

    bool isMember() const { return !cardId.isEmpty(); }
    bool operator==(const Buyer &) const = default;
};

// What a customer takes of one article, besides whole bundles and presents.
struct Taken
{
    const Article &article;
    Buyer buyer;
    bool givesPartsOfGifts = true; // 3 bought where 2 bring 1: 1.5, else 1
    double usualPrice = 0; // what this buyer pays when nothing is on offer
    double pieces = 0;
    double priced = 0; // of these by the cashier: this price stays
    double leftOver = 0; // of these from bundles that aren't whole: nobody has asked for them at another price
    double last = 0; // of these in the last line
    bool isOpen = false; // nobody has said how many these are
    double spent = 0; // on the rest of the bill
    double most = std::numeric_limits<double>::infinity(); // that a piece costs, by a discount on the whole bill

    double loose() const { return rounded(pieces - priced); }
};

// What the pieces of an article cost, one after the other as they lie on the counter, and what is to be said of it.
struct Tariff
{
    struct Step
    {
        double until; // so many pieces; the last step has no end
        double price;
        int kind = ListPrice;
        QString text = {};
        bool isLimited = false; // members get it only so often
        bool isMade = false; // by the cashier
        double listPrice = 0; // 0: that of the article
    };
    QList<Step> steps = {};
    double gifts = 0; // further pieces, for nothing
    double wanted = 0; // pieces of an open line
    QString hint = {}; // for the line below the grid
    QStringList warnings = {};
    QString refusal = {}; // why it can't be taken so

    // Up to one of the pieces: what they cost, and how many of them members get only so often.
    double worth(double pieces) const
    {
        return count(pieces, [](const Step &step) { return step.price; });
    }
    double limited(double pieces) const
    {
        return count(pieces, [](const Step &step) { return step.isLimited ? 1.0 : 0.0; });
    }

    void take(double price, int kind = ListPrice, const QString &text = {})
    {
        steps = { { std::numeric_limits<double>::infinity(), price, kind, text } };
    }
    // The others cost what they did.
    void takeFirst(double pieces, double price, int kind, const QString &text, bool isLimited = false)
    {
        steps.removeIf([pieces](const Step &step) { return step.until <= pieces; });
        steps.prepend({ pieces, price, kind, text, isLimited });
    }
    // What these pieces cost, and no others.
    void change(double from, double until, const std::function<void(Step &step)> &change)
    {
        for (const double edge : { from, until })
            if (const auto at = std::ranges::find_if(steps, [edge](const Step &step) { return edge <= step.until; });
                std::isfinite(edge) && edge < at->until)
                steps.insert(at, *at)->until = edge;
        for (Step &step : steps)
            if (from < step.until && step.until <= until)
                change(step);
    }

private:
    template <class Weight> double count(double pieces, Weight weight) const
    {
        double sum = 0, begin = -std::numeric_limits<double>::infinity();
        for (const Step &step : steps) {
            sum += (std::clamp(pieces, begin, step.until) - std::clamp(0.0, begin, step.until)) * weight(step);
            begin = step.until;
        }
        return sum;
    }
};

// The rules that hold for an article besides its promotions. Each may change what the ones before have found.
void takeMemberPrices(Tariff &tariff, const Taken &taken, bool lowestWins);
void takeDayLimit(Tariff &tariff, const Taken &taken);
void takeDaysLimit(Tariff &tariff, const Taken &taken);

// Pieces that belong to whole bundles, by item. Those that lack the others are sold alone.
struct Bundled
{
    qsizetype item;
    double pieces;
    Tariff tariff;
};
QList<Bundled> bundledPieces(const QList<Item> &items, const QMap<QString, Article> &articles);
// What comes back without its receipt may have cost as little as in a bundle.
void takeBundlePrice(Tariff &tariff, const QString &name, const Taken &taken);

// A bill that reaches an amount costs less.
struct LargeBill
{
    int priority = 0;
    QString name = {};
    double reached = 0;
    double off = 0;
    double rate = 100; // percent
};
struct Rebate
{
    int priority = 0;
    double money = 0;
    QString text = {};
};
// For what counts on a bill, bought and brought back: the best of each priority.
QList<Rebate> rebates(const QList<LargeBill> &offers, double bought, double back);
