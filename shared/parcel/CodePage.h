#pragma once

#include <QByteArray>
#include <QString>

// Peers keep names, and some texts, in the code page of their system.

// The code page of this system; where a system has none, the one of the Chinese installations.
quint16 LocalCodePage();

QByteArray toCodePage(QStringView text, quint16 codePage = LocalCodePage());
// A character cut in half at the end is dropped.
QString fromCodePage(QByteArrayView bytes, quint16 codePage = LocalCodePage());

// Without the blanks and control characters around it, as peers compare names.
QStringView trimmedName(QStringView name);
