#pragma once

#include <QStringList>

// The pieces between delimiters, without empty ones, but for the last: it is always there. "a@@b@" gives a, b and "".
// Where empty pieces count, QString::split does it.
QStringList SplitText(const QString &text, const QString &delimiter);

// What a scanner sends, without its control characters.
QString StripControlChars(const QString &text);

// A new key, in capital letters and braces.
QString NewGuid();
