/*
 * Turns text into the bytes of a numbered code page and back, and trims names. Pure ASCII takes a
 * short way without a converter.
 */
#include "platform/data/CodePage.h"

#include <QStringConverter>
#include <algorithm>

static QByteArray codecName(quint16 codePage)
{
    switch (codePage) {
    case 65001:
        return "UTF-8";
    case 54936:
        return "GB18030";
    default:
        return "windows-" + QByteArray::number(codePage);
    }
}

template <class Unit> static bool isAscii(const Unit *begin, const Unit *end)
{
    return std::all_of(begin, end, [](Unit unit) { return unit < 128; });
}

QByteArray toCodePage(QStringView text, quint16 codePage)
{
    if (isAscii(text.utf16(), text.utf16() + text.size()))
        return text.toLatin1();
    QStringEncoder encoder(codecName(codePage).constData());
    if (encoder.isValid())
        return encoder(text);
    // The second try uses the local code page, so the recursion ends after one step: 999 is tried,
    // then 936, and if that has no converter either, UTF-8 is used.
    return codePage == LocalCodePage() ? text.toUtf8() : toCodePage(text);
}

QString fromCodePage(QByteArrayView bytes, quint16 codePage)
{
    // Unsigned, because a signed char above 127 would be negative and pass for ASCII.
    const auto *begin = reinterpret_cast<const uchar *>(bytes.data());
    if (isAscii(begin, begin + bytes.size()))
        return QString::fromLatin1(bytes);
    QStringDecoder decoder(codecName(codePage).constData());
    if (decoder.isValid())
        return decoder(bytes);
    return codePage == LocalCodePage() ? QString::fromUtf8(bytes) : fromCodePage(bytes);
}

QStringView trimmedName(QStringView name)
{
    // Everything up to U+0020 goes; a wide blank, U+3000, stays.
    while (!name.isEmpty() && name.front() <= u' ')
        name = name.sliced(1);
    while (!name.isEmpty() && name.back() <= u' ')
        name.chop(1);
    return name;
}
