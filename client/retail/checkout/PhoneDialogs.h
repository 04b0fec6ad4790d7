#pragma once

#include "client/retail/checkout/MobilePayment.h"
#include "platform/widgets/Dialog.h"

class MemoField;
class QLabel;
class QPushButton;
class TextField;

// What paying and giving back by phone have in common: the order, what is heard of it, and a log. Accepted: the money
// has moved. Left undecided, the till goes on asking.
class PhoneDialog : public Dialog
{
protected:
    PhoneDialog(QWidget *at, const QString &title, Session &session, const QString &serial, double money,
        const QString &origin = {});

    QLabel *addLine(const QString &label, const QString &value);
    void addButtons();
    void hint(const QString &text, bool isWrong = false);
    void log(const QString &text);
    virtual void undecided(const PaymentGateway::Heard &heard) = 0;

    MobilePayment m_payment;

private:
    void hear(const PaymentGateway::Heard &heard);
    void say(const QString &text); // aloud, when the shop wants it

    Session &m_session;

    QLabel *m_hint;
    MemoField *m_log;
    int m_asked = 0;
};

// 岚拓移动支付: the customer shows a payment code.
class TFrmWXPay : public PhoneDialog
{
public:
    TFrmWXPay(QWidget *at, Session &session, const QString &serial, const QString &number, double money);

private:
    void takeCode();
    void undecided(const PaymentGateway::Heard &heard) override;

    QLabel *m_number;
    TextField *m_code;
};

// 岚拓移动支付退款
class TFrmWXPayRefund : public PhoneDialog
{
public:
    // `sale`: the bill that was paid; `origin`: the order that paid it.
    TFrmWXPayRefund(
        QWidget *at, Session &session, const QString &serial, const QString &sale, const QString &origin, double money);

private:
    void giveBack();
    void undecided(const PaymentGateway::Heard &heard) override;

    QPushButton *m_confirm;
};
