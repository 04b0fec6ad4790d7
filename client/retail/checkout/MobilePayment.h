#pragma once

#include "client/retail/checkout/PaymentGateway.h"

#include <QTimer>

class Session;

// Money that moves by phone, to the shop or back. Its order stands in the database before the provider hears of it, and
// as long as nothing is decided it is asked for every 2 seconds.
class MobilePayment
{
public:
    // Of a work bill, which may have an order already. `origin`: the order or sale whose money goes back.
    MobilePayment(Session &session, const QString &serial, double money, const QString &origin = {});
    // One that was left open.
    MobilePayment(Session &session, const MobileOrder &order);

    const MobileOrder &order() const { return m_order; }
    void pay(const QString &code);
    void giveBack();
    void ask();
    std::function<void(const PaymentGateway::Heard &heard)> onHeard;

private:
    void open();
    void send(const ServiceCall &call);
    void hear(const PaymentGateway::Heard &heard);

    Session &m_session;
    MobileOrder m_order;
    const PaymentGateway m_gateway;
    QString m_serial;
    QTimer m_next;
    int m_turn = 0; // only the last question counts
};
