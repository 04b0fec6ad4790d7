#pragma once

#include <QByteArray>
#include <QString>

// Other programs keep names, and some texts, in the code page of their system. Ours has none, so it takes part as a
// Chinese installation.
constexpr quint16 LocalCodePage() { return 936; }

// An unknown code page counts as that one.
QByteArray toCodePage(QStringView text, quint16 codePage = LocalCodePage());
// A character cut in half at the end is dropped.
QString fromCodePage(QByteArrayView bytes, quint16 codePage = LocalCodePage());

// Without the blanks and control characters around it, as peers compare names.
QStringView trimmedName(QStringView name);
