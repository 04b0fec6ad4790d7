#pragma once

#include "platform/data/Dataset.h"
#include "platform/widgets/Dialog.h"
#include "platform/widgets/Page.h"

class Grid;
class ChoiceField;
class LookupField;
class QLineEdit;
class Session;
class TextField;

// The staff who can log in: lets an administrator give and take logins, and help who has forgotten the password.
class TFrmRights_User : public Page
{
public:
    explicit TFrmRights_User(Session &session);

private:
    void read();
    void add();
    void takeLogin();
    void changePassword();

    Session &m_session;
    Dataset m_users;
    Grid *m_list;
    QLineEdit *m_wanted;
};

// A login for somebody who has none.
class TFrmRights_User_Add : public Dialog
{
public:
    TFrmRights_User_Add(Session &session, QWidget *at);

private:
    void save();

    Session &m_session;
    LookupField *m_staff;
    TextField *m_loginName;
    TextField *m_password;
    TextField *m_repeated;
    ChoiceField *m_role;
};
