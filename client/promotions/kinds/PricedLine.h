#pragma once

#include "platform/data/Errors.h"

#include <QDate>
#include <QStringList>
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

// A promotion of an article; what quantity, amount and price mean depends on its kind.
struct Promotion
{
    int kind = 0;
    double price = 0;
    double quantity = 0;
    double amount = 0;
    double gift = 0; // units for each `quantity` bought
    double rate = 100; // percent
    QString from = {}, until = {}; // yyyy-mm-ddHH:MM:SS
    QString name = {};
};

// Members pay `price` for so many a day.
struct DayLimit
{
    double quantity = 0;
    double price = 0;
    double bought = 0; // today, in other bills
};

// Members pay `price` for so many within so many days.
struct DaysLimit
{
    int days = 0;
    double quantity = 0;
    double price = 0;
    double bought = 0; // in these days, in other bills
    QDate lastBought = {};
};

// What the shop offers on one article today, to this customer.
struct Offers
{
    bool isMemberDay = false;
    bool lowestMemberPriceWins = false;
    std::optional<DayLimit> dayLimit = {};
    std::optional<Promotion> promotion = {};
    QList<Promotion> manyBoxes = {}; // the greatest quantity first
    std::optional<DaysLimit> daysLimit = {};
};

struct Buyer
{
    QString cardId = {}; // empty: no member
    double rate = 100; // of the card, percent
    QString level = {}; // of the member: name@column of the price
    std::optional<double> doctorRate = {}; // of the doctor who prescribed herbs, percent

    bool isMember() const { return !cardId.isEmpty(); }
};

// A line of a bill while its price is being found.
struct PricedLine
{
    // --- the article ---
    double listPrice = 0;
    double memberPrice = 0;
    double dayPrice = 0; // on a member day
    bool hasMemberPrice = false;
    bool joinsMemberDay = false;
    bool joinsCardRate = false;
    bool isSpecial = false;
    bool isHerb = false;

    // --- the line ---
    double quantity = 1;
    double price = 0;
    double usualPrice = 0; // what this buyer pays when nothing is on offer
    int kind = ListPrice;
    QString kindText = {};
    bool isPriceKept = false; // the cashier has set it
    bool isQuantityKept = false; // it isn't new: somebody wants so many
    bool isOfBundle = false; // whole or not
    double bundled = 0; // pieces that belong to whole ones
    double bundlePrice = 0;

    // --- the bill's other lines ---
    double others = 0; // of the same article, without bundles: these are an offer of their own
    double before = 0; // of these, in lines above this one
    double paid = 0; // all of them without gifts
    double limited = 0; // those at a low price for members
    double spent = 0; // on all but special prices, what spending has brought, and the pieces that it may bring:
    double alike = 0; // those of this article
    double rewardsBefore = 0; // those of them that it has brought in lines above

    // --- found besides ---
    double rest = 0; // pieces beyond a limit, a bundle or what was earned: they get a line of their own, at another price
    QString hint = {}; // for the line below the grid
    QStringList warnings = {};

    double memberFallback() const { return hasMemberPrice ? memberPrice : listPrice; }
    void take(double price, int kind, const QString &text); // unless the cashier has set one
    void takeOffer(const Promotion &offer, const QString &text); // which stands there all the same
    // What a piece costs on average when some of the line have this price, and the others another.
    double mixed(double pieces, double price, double otherPrice) const;
};

struct PriceFacts
{
    Offers offers = {};
    Buyer buyer = {};
    QString now = {}; // yyyy-mm-ddHH:MM:SS
};

// The line can't be sold so, and goes back to what it was before.
class Withdrawn : public Refused
{
public:
    using Refused::Refused;
};
