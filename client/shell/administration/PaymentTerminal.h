#pragma once

#include "exchange/parcel/Parcel.h"
#include "platform/data/Dataset.h"
#include "platform/widgets/Page.h"

class ChoiceField;
class MemoField;
class Session;

// 收钱吧支付设置: through which provider the shop takes mobile payments, and this workstation as its terminal.
class TFrmshouqianba_Options : public Page
{
public:
    explicit TFrmshouqianba_Options(Session &session);

private:
    void makeProvider();
    QWidget *makeActivation();
    QWidget *makeList();
    QWidget *makeAccount();
    void storeAccount(FieldGroup &fields);
    void save();
    void activate();
    void show(const Values &terminal);

    Session &m_session;
    Dataset m_terminals, m_account;
    FieldGroup *m_fields;
    ChoiceField *m_provider;
    MemoField *m_said;
    TParcel m_answer; // to the activation, until it is stored: the provider gives it only once
    QString m_activated; // the code that it was for
};
