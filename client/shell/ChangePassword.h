#pragma once

#include "platform/widgets/Dialog.h"

class QLineEdit;
class Session;

// A new password, typed twice. Everybody but a new shop's administrator gives the old one first.
class TFrmChangePassword : public Dialog
{
public:
    enum For { LoggedInUser, NewAdministrator };
    TFrmChangePassword(Session &session, For whom, QWidget *at = nullptr);

private:
    void save();
    QLineEdit *addPassword(const QString &caption, const QString &name);

    Session &m_session;
    For m_whom;
    QLineEdit *m_old = nullptr, *m_new, *m_again;
};
