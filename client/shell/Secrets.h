#pragma once

#include <QString>

class Session;

// Accounts at services outside, which the database keeps enciphered, so that nobody reads them in passing. The shop's
// key is made when it is first needed, and kept with the settings. Staff passwords are no business of this: see
// Passwords.h.
QString enciphered(Session &session, const QString &text);
QString deciphered(const Session &session, const QString &stored);

QString secretSetting(const Session &session, const QString &section, const QString &name);
void storeSecretSetting(Session &session, const QString &section, const QString &name, const QString &text);
