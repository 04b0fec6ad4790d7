#include "exchange/parcel/HexCipher.h"

#include "exchange/parcel/Errors.h"

#include <QRandomGenerator>

using namespace Qt::StringLiterals;

static quint8 keyByte(QByteArrayView key, qsizetype position)
{
    return key.isEmpty() ? ' ' : key[position % key.size()];
}

QByteArray Encrypt(QByteArrayView plain, QByteArrayView key)
{
    if (plain.isEmpty())
        return {};
    quint8 last = QRandomGenerator::global()->bounded(256);
    QByteArray bytes(1, char(last));
    for (qsizetype i = 0; i < plain.size(); ++i) {
        last = (last + quint8(plain[i])) % 255 ^ keyByte(key, i);
        bytes.append(char(last));
    }
    return bytes.toHex();
}

QByteArray Decrypt(QByteArrayView hex, QByteArrayView key)
{
    if (hex.isEmpty())
        return {};
    const QByteArray text = hex.toByteArray();
    const QByteArray bytes = QByteArray::fromHex(text);
    if (bytes.size() < 2 || bytes.toHex() != text.toLower())
        throw ParcelError(u"This is not a cipher text"_s);

    QByteArray plain;
    for (qsizetype i = 1; i < bytes.size(); ++i) {
        const int last = quint8(bytes[i - 1]);
        const int sum = quint8(bytes[i]) ^ keyByte(key, i - 1);
        const int byte = sum > last ? sum - last : sum - last + 255;
        plain.append(char(byte == 0 ? 255 : byte)); // after a 255, a 255 looks like 0
    }
    return plain;
}
