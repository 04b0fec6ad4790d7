#pragma once

#include <QString>

// Passwords of staff and member cards. What is stored is a salted hash, from which nobody reads the password.

QString storedPassword(const QString &password);

// Shops that come from an older program have enciphered texts, to be read with its key; the first login that fits
// replaces them.
bool passwordFits(const QString &stored, const QString &typed, const QString &oldKey = {});
bool isOldForm(const QString &stored);
