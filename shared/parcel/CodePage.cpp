/*
 * Converts texts to the bytes of a code page and back through Qt's converters. Texts of ASCII
 * alone take a short way without a converter, in both directions. Where Qt has no converter for
 * the page, UTF-8 is used on both sides, so that a text still comes back as it went.
 */
#include "shared/parcel/CodePage.h"

#include <QStringConverter>
#include <algorithm>

#ifdef Q_OS_WIN
#include <windows.h>
#endif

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

quint16 LocalCodePage()
{
#ifdef Q_OS_WIN
    static const quint16 page = GetACP();
    return page;
#else
    return 936;
#endif
}

QByteArray toCodePage(QStringView text, quint16 codePage)
{
    if (isAscii(text.utf16(), text.utf16() + text.size()))
        return text.toLatin1();
    QStringEncoder encoder(codecName(codePage).constData());
    return encoder.isValid() ? QByteArray(encoder(text)) : text.toUtf8();
}

QString fromCodePage(QByteArrayView bytes, quint16 codePage)
{
    const auto *begin = reinterpret_cast<const uchar *>(bytes.data());
    if (isAscii(begin, begin + bytes.size()))
        return QString::fromLatin1(bytes);
    QStringDecoder decoder(codecName(codePage).constData());
    return decoder.isValid() ? QString(decoder(bytes)) : QString::fromUtf8(bytes);
}

QStringView trimmedName(QStringView name)
{
    // Everything up to U+0020 counts as blank; the wide blank U+3000 lies above it and stays part
    // of the name.
    while (!name.isEmpty() && name.front() <= u' ')
        name = name.sliced(1);
    while (!name.isEmpty() && name.back() <= u' ')
        name.chop(1);
    return name;
}
