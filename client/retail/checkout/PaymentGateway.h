#pragma once

#include "client/shell/Services.h"
#include "platform/data/Rows.h"

// An order at a payment provider, as DAT_MobilePayOrder has it.
struct MobileOrder
{
    MobileOrder() = default;
    explicit MobileOrder(const Rows::Row &row);

    QString number; // order_sn; empty as long as it isn't written down
    QString state; // 待付 已付 未付 入账 退回
    QString provider; // 收钱吧 or 付呗
    QString origin; // the order whose money goes back
    QString sale; // djbh
    double money = 0; // below 0: back to the customer
};

// The provider knows the order that has paid a sale (djbh); of an older one, its number.
QString paidOrder(const Session &session, const QString &sale);
// Who takes the money now; with `origin`, who took what goes back: the order or sale that was paid.
QString paymentProvider(const Session &session, const QString &origin = {});

// What a provider is asked, and what its words mean. Nobody else knows them.
class PaymentGateway
{
public:
    PaymentGateway(const Session &session, const QString &provider);

    QString merchant() const { return m_merchant; } // empty: this workstation isn't set up

    ServiceCall pay(const MobileOrder &order, const QString &code) const;
    ServiceCall giveBack(const MobileOrder &order) const;
    ServiceCall ask(const MobileOrder &order) const;

    struct Heard
    {
        QString said = {}; // 已付 未付 等待; empty: nobody has answered
        QString number = {}, channel = {}, text = {};
        bool isUnknown = false; // the provider has never heard of the order
    };
    Heard read(const MobileOrder &order, const ServiceCall &call, const TParcel &reply) const;

private:
    const QString m_provider, m_user;
    QString m_merchant;
    TParcel m_account; // goes with every question
    TParcel m_till; // with a payment too
};
