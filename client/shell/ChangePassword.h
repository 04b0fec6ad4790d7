#pragma once

#include "platform/widgets/Dialog.h"

class FieldGroup;
class QLineEdit;
class Session;

// A new password, typed twice. Who changes her own gives the old one first; a new shop's administrator has none, and
// whom the administrator helps has forgotten it.
class TFrmChangePassword : public Dialog
{
public:
    enum For { LoggedInUser, NewAdministrator, Staff };
    TFrmChangePassword(Session &session, For whom, QWidget *at = nullptr, const QString &staffId = {});

private:
    void save();
    QLineEdit *addPassword(const QString &caption, const QString &name);

    Session &m_session;
    For m_whom;
    FieldGroup *m_fields;
    QString m_staff; // ZhyID
    QLineEdit *m_old = nullptr, *m_new, *m_again;
};
