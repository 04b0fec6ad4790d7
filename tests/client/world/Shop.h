#pragma once

#include "client/definitions/Definition.h"
#include "client/retail/bill/BillLines.h"
#include "client/retail/bill/PayableBill.h"
#include "client/retail/bill/Tenders.h"
#include "client/retail/bill/TillSettings.h"
#include "tests/client/retail/OpenTill.h"
#include "tests/client/world/Dice.h"
#include "tests/client/world/Provider.h"
#include "tests/client/world/World.h"

#include <QWidget>

// What somebody has brought back, and the bill that is to pay for it.
struct Refund
{
    QString bill, receipt;
    Things pieces; // by line of the receipt
};

// A till without its screen, and the customer before it.
class Till
{
public:
    Till(const Connection &shop, const QString &folder, const QString &name, const RetailProfile &profile = {});

    void next(); // customer

    // Pays a bill, or gives back what it says, in these ways: all of it, or the till refuses.
    void settle(PayableBill &bill, Tenders &tenders, const Things &ways);
    Values context() const;

    Database database;
    AtTheTill cashier;
    Session &session = cashier.session;
    RetailProfile profile;
    TillSettings settings;
    Definition definition;
    Counter counter;
    BillHead head;
    BillLines lines;

    Things basket; // by article
    QList<Agreed> agreed; // of it
    Things bundled; // of it
    QString card;
    Prescription prescription; // that it was brought for
    PutAside goods() const { return { {}, card, basket, agreed, bundled, prescription }; }
    void take(const PutAside &goods);
    bool mayReturn = true; // what has no receipt
    bool maySellForLess = true; // than four fifths of the price
    std::optional<Refund> refund;
    QString leftOut; // articles that can't be sold as they lay here, since the shop has changed its mind

private:
    void payByPhone(const PayableBill &bill, double money);
    static TillSettings named(TillSettings settings, const QString &name);
};

// Somebody who writes documents at a desk.
class Office
{
public:
    Office(const Connection &shop, const QString &user, const QString &department);

    Database database;
    IniFile ini{ {} };
    Session session;
    std::function<void()> save; // the document that lies open here
    // At once, or it stays open while others go on.
    void finish(Dice &dice, const std::function<void()> &save);
    std::unique_ptr<QWidget> count; // and the count sheet
};

// The world, and the program that keeps its books.
class Shop
{
public:
    explicit Shop(const QString &mark = u"WWW"_s); // in its chain

    // What the books say there is.
    Things books();
    qint64 inBooks(const QString &what) { return books().value(what); }
    qint64 onShelves(const QString &article) const; // for sale
    void openPacks();
    void promise(const QString &article, Offer offer, bool namesPrice = false);
    bool isPayingByPhone(); // nobody changes a price then
    void takeAnywhere(const QString &article, qint64 pieces);
    // Something that the world knows better; nothing when all is well.
    QString difference();
    void takeHalfCents(const Things &books);
    QString brokenBooks();
    QString doubled();
    QString wrongCosts();

    OwnShop own;
    Modules modules;
    Provider provider;
    World world;
    const QMap<QString, QList<Offer>> promoted{ // by article: what the manager thinks of for it
        { u"01020001"_s,
            { Offer::ThreeSaveTwoYuan, Offer::EverySecondHalf, Offer::TwoBringOne, Offer::TenPercentOff } },
        { u"01020002"_s,
            { Offer::EverySecondHalf, Offer::TenPercentFromThree, Offer::ThreeSaveTwoYuan, Offer::FourCheaper } },
        { u"01020003"_s,
            { Offer::TenPercentFromThree, Offer::TwoBringOne, Offer::EverySecondHalf, Offer::TenPercentOff } },
        { u"01020011"_s, { Offer::TwoBringOne } }, { u"01040003"_s, { Offer::OneYuanForEachSixty } }
    };
    const int memberDayRate = 80;
    QMap<QString, std::function<void()>> unpaid; // bills, and what happens when they are paid
    std::array<std::unique_ptr<Till>, 2> tills;
    std::unique_ptr<Till> station; // where goods are priced, and others take the money
    Till &counter(Dice &dice) { return dice.oneIn(4) ? *station : *dice.oneOf(tills); }
    std::array<std::unique_ptr<Office>, 2> offices;

    std::unique_ptr<Shop> branch; // with a database of its own
    Shop *other = nullptr; // at the other end of the line
    qint64 carried = 0; // letters that have arrived there
    QStringList backFromThere; // deliveries that it agrees to give back
    QStringList kept; // deliveries that it has wanted back and no longer does
    QString otherStore() const { return m_mark == u"WWW" ? u"W04"_s : u"WWW"_s; }

private:
    const QString m_mark;
};

// Found in the middle of a step.
struct Difference
{
    QString text;
};
// Throws it when what the program says isn't what people reckon, give or take `rounding`.
void check(const QString &what, qint64 reckoned, qint64 said, qint64 rounding = 0);

struct Kind
{
    const char *name;
    int often; // beside the others
    bool (*happens)(Shop &shop, Dice &dice); // false: there was no occasion. May be refused
};
extern const QList<Kind> selling, refunding, documents, counting, money, chain, prescribing;

inline qint64 hundredths(double amount) { return qRound64(amount * 100); }
inline double amount(qint64 hundredths) { return double(hundredths) / 100; }
