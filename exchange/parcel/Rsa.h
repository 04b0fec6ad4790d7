#pragma once

#include <QByteArray>

// Passwords and tokens as they are kept in settings. Key numbers are decimal texts; one that isn't throws.
// The same bytes under the same key always give the same text.
QByteArray RsaEncrypt(QByteArrayView plain, const QByteArray &exponent, const QByteArray &modulus);
QByteArray RsaDecrypt(QByteArrayView text, const QByteArray &exponent, const QByteArray &modulus);

struct RsaKeys
{
    QByteArray modulus;
    QByteArray publicExponent; // enciphers
    QByteArray privateExponent; // deciphers
};

// A pair that nobody else has, for the settings of a new installation. Takes a moment.
RsaKeys newRsaKeys();
