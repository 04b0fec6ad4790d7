/*
 * Independent helpers for addresses, HTTP texts, gzip and time, with no state between them.
 */
#include "exchange/parcel/Utilities.h"

#include "exchange/parcel/Compression.h"
#include "exchange/parcel/Errors.h"

#include <QCoreApplication>
#include <QElapsedTimer>
#include <QThread>
#include <arpa/inet.h>
#include <cmath>
#include <memory>
#include <netdb.h>

using namespace Qt::StringLiterals;

QString GetIPFromName(const QString &hostName)
{
    addrinfo wanted = {};
    // Asking for IPv4 alone is what makes the cast to sockaddr_in right.
    wanted.ai_family = AF_INET;
    wanted.ai_socktype = SOCK_STREAM;
    addrinfo *found = nullptr;
    if (getaddrinfo(hostName.toUtf8().constData(), nullptr, &wanted, &found) != 0)
        return {};
    const std::unique_ptr<addrinfo, void (*)(addrinfo *)> freed(found, freeaddrinfo);
    char text[INET_ADDRSTRLEN] = {};
    inet_ntop(AF_INET, &reinterpret_cast<const sockaddr_in *>(found->ai_addr)->sin_addr, text, sizeof text);
    return QString::fromLatin1(text);
}

bool IsValidIP(QStringView address)
{
    if (address.size() < 7 || address.size() > 15 || address == u"0.0.0.0")
        return false;
    const QList<QStringView> numbers = address.split(u'.');
    if (numbers.size() > 4)
        return false;
    for (const QStringView &number : numbers) {
        const bool last = &number == &numbers.last();
        const bool digits = std::all_of(number.begin(), number.end(), [](QChar c) { return c >= u'0' && c <= u'9'; });
        if (!digits || number.size() > 3 || (!last && (number.isEmpty() || number.toInt() > 255)))
            return false;
    }
    return true;
}

QByteArray HttpHeaderField(const QByteArray &nameWithColon, const QByteArray &headers)
{
    const QByteArray name = nameWithColon.toLower();
    for (const QByteArray &line : headers.split('\n')) {
        if (!line.toLower().startsWith(name))
            continue;
        QByteArray value = line.sliced(name.size());
        // The added \r is always found, so a line that has none stays whole.
        value.truncate(QByteArray(value + '\r').indexOf('\r'));
        return value.startsWith(' ') ? value.sliced(1) : value;
    }
    return {};
}

QByteArray UrlEncode(const QByteArray &plain, bool pluses)
{
    QByteArray encoded = plain.toPercentEncoding({}, "-._~");
    // A percent sign in the plain bytes is %25 by now, so each %20 was a blank.
    return pluses ? encoded.replace("%20", "+") : encoded;
}

QByteArray GZDecompressStr(const QByteArray &packed)
{
    // Nothing in gives nothing out; only bytes that can't be unpacked throw.
    if (packed.isEmpty())
        return {};
    if (const auto plain = gunzipped(packed))
        return *plain;
    throw ParcelError(u"The data is not gzip-compressed"_s);
}

void SafeDelay(int milliseconds)
{
    QElapsedTimer timer;
    timer.start();
    // Events are handled at least once, even for 0 milliseconds. Their handlers run inside this
    // call, so the caller's state may change meanwhile. The short sleep keeps the loop from taking
    // a whole processor.
    do {
        QCoreApplication::processEvents();
        QThread::msleep(1);
    } while (timer.elapsed() <= milliseconds);
}

qint64 SecondsToNow(const QDateTime &moment)
{
    // Rounded to the nearest second; a moment in the future gives a negative number.
    return std::lrint(moment.msecsTo(QDateTime::currentDateTime()) / 1000.0);
}
