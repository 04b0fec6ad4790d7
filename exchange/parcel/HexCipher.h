#pragma once

#include <QByteArray>

// Bytes as lower-case hex text, two digits for a random start value and two for each byte. The same bytes give another
// text each time. A byte 0 comes back as 255.
QByteArray Encrypt(QByteArrayView plain, QByteArrayView key);

// Throws when the text isn't such a one.
QByteArray Decrypt(QByteArrayView hex, QByteArrayView key);
