#pragma once

#include <QString>

class Session;

// Accounts at services outside, which the database keeps enciphered. All workstations of a shop have the same key, in
// Settings.key of their data folder. Each takes it from the database, where it is locked with the password that they
// log in to the server with; without such a password they need a copy of the file. Staff passwords are no business of
// this: see Passwords.h.
QString enciphered(Session &session, const QString &text);
QString deciphered(const Session &session, const QString &stored);
void requireKey(Session &session); // throws when nothing could be enciphered; for secrets that are given only once

QString secretSetting(const Session &session, const QString &section, const QString &name);
void storeSecretSetting(Session &session, const QString &section, const QString &name, const QString &text);
