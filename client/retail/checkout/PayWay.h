#pragma once

#include "platform/data/Rows.h"

#include <functional>
#include <memory>

class QWidget;
class Session;
struct PayableBill;

// A way to pay that asks for more than an amount: a card, a name, an answer from outside. It lives as long as its
// checkout. A new one is a class and a line in PayWay.cpp.
class PayWay
{
public:
    virtual ~PayWay() = default;

    // The cashier puts an amount on it. Answers how much it takes, nothing when she has changed her mind; throws
    // Refused when it can't be.
    virtual double take(double amount) = 0;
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
};

// `method`: its row of zhbuzl. Null for those that need nothing, as cash.
std::unique_ptr<PayWay> makePayWay(const Rows::Row &method, const PayPlace &place);
