#pragma once

#include "platform/data/Database.h"
#include "platform/widgets/Dialog.h"

class IniFile;
class TextField;

// The server that Software_Set.ini names; without one the host is empty. The password stands there enciphered with keys
// that only this user can read. One that somebody has written in plain text works too, and keepSecret() replaces it.
Connection serverOf(const IniFile &ini);
void setServer(IniFile &ini, const Connection &connection);
void keepSecret(IniFile &ini);
bool hasLostServer(const IniFile &ini); // one was set here, and the file has nothing of it any more

// Lets the user correct which server the client goes to, and try it.
class TFrmServerConfigTools : public Dialog
{
public:
    explicit TFrmServerConfigTools(IniFile &ini, QWidget *at = nullptr);

private:
    Connection typed() const;

    TextField *m_host, *m_database, *m_user, *m_password;
};
