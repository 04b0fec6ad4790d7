#pragma once

#include <QString>

class Session;

// Accounts at services outside, which the database keeps enciphered. The key isn't in the database but in Settings.key, in
// the data folder of the workstation where the first secret was typed; the others need a copy. Staff passwords are no
// business of this: see Passwords.h.
QString enciphered(Session &session, const QString &text);
QString deciphered(const Session &session, const QString &stored);

QString secretSetting(const Session &session, const QString &section, const QString &name);
void storeSecretSetting(Session &session, const QString &section, const QString &name, const QString &text);
