#pragma once

#include <QString>

class Session;

// Passwords of staff and member cards. What is stored is a salted hash, from which nobody reads the password.

QString storedPassword(const QString &password);

// Shops that come from an older program have enciphered texts, to be read with its key; the first login that fits
// replaces them.
bool passwordFits(const QString &stored, const QString &typed, const QString &oldKey = {});
bool isOldForm(const QString &stored);

// Where somebody is asked for a password, and whose it should be.
struct PasswordQuestion
{
    QString window, whose;
};
// The same for what somebody types at a window: wrong ones are logged, and who goes on guessing waits for the answer.
// Who leaves the wait gets none (Refused).
bool passwordFits(const Session &session, const PasswordQuestion &asked, const QString &stored, const QString &typed);
