#pragma once

#include "client/shell/Session.h"

#include <QDialog>

class QLabel;
class QLineEdit;
class QToolButton;

// Who may log in: active staff with this login name and password. What is wrong is told by the exception.
struct LoginRefused : Refused
{
    enum Field { Name, Password };
    LoginRefused(Field field, const QString &text)
        : Refused(text)
        , field(field)
    {
    }
    Field field;
};
User checkedLogin(Session &session, const QString &loginName, const QString &password,
    const QString &window = QStringLiteral("用户登录"));

// A password for somebody who has proved to be entitled to set it.
void storePassword(Database &database, const QString &staffId, const QString &password);

// Refuses when the login has been taken from somebody who is still at work.
void checkStillAllowed(const Session &session);

// A new shop has an administrator without a password; the first start asks for one.
bool lacksAdministratorPassword(Database &database);
bool storeFirstPassword(Database &database, const QString &password); // false: another workstation was first

class TFrmLogin : public QDialog
{
public:
    explicit TFrmLogin(Session &session, QWidget *parent = nullptr);
    void offerServer(const std::function<void()> &change); // by a link

private:
    void logIn();
    void cancel();
    void say(const QString &text, QLineEdit *wrongField = nullptr);

    Session &m_session;
    QLineEdit *m_name;
    QLineEdit *m_password;
    QLabel *m_message;
    QToolButton *m_server;
    std::function<void()> m_changeServer;
};
