#pragma once

#include "platform/data/Rows.h"

#include <functional>
#include <memory>

class QWidget;
class Session;
struct PayableBill;

// A way to pay that asks for more than an amount: a card, a name, an answer from outside. It lives as long as its
// checkout. Each has a file of its own, and its place in the list of PayWay.cpp.
class PayWay
{
public:
    virtual ~PayWay() = default;

    // The cashier puts an amount on it. Answers how much it takes, nothing when she has changed her mind; throws
    // Refused when it can't be.
    virtual double take(double amount) = 0;
    // She types another amount over it.
    virtual double change(double amount) { return take(amount); }
    // 确定 was pressed: money outside the shop moves before the sale is booked, since nobody can roll it back. Called
    // again after a failure.
    virtual void collect(double) { }
    // The checkout is left without a sale. Throws Refused when that can't be.
    virtual void leave() { }
};

struct PayPlace
{
    QWidget *at; // the checkout
    Session &session;
    PayableBill &bill;
    // Stores the bill as it is to be paid, and checks it: before money moves outside, not after.
    std::function<void()> prepare;

    bool isRefund() const;
    // What the refunded sale has taken in this way, and not yet given back.
    Rows owedBack(const QString &kind) const;
};

// `method`: a row of zhbuzl.
struct PayWayKind
{
    bool (*fits)(const Rows::Row &method);
    std::unique_ptr<PayWay> (*make)(const Rows::Row &method, const PayPlace &place);
};

template <class Way> std::unique_ptr<PayWay> makeWay(const Rows::Row &method, const PayPlace &place)
{
    return std::make_unique<Way>(method, place);
}

// Null for those that need nothing, as cash.
std::unique_ptr<PayWay> makePayWay(const Rows::Row &method, const PayPlace &place);
