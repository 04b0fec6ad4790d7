#pragma once

#include <QByteArray>
#include <QDateTime>
#include <QString>

// The first IPv4 address of a host; empty when it has none.
QString GetIPFromName(const QString &hostName);

// The last of the four numbers may be anything of up to three digits, and dots may be missing.
bool IsValidIP(QStringView address);

// What stands behind "name:" in the headers of an HTTP message, in any letter case.
QByteArray HttpHeaderField(const QByteArray &nameWithColon, const QByteArray &headers);

// Everything but letters and digits as %XX; a blank also as +.
QByteArray UrlEncode(const QByteArray &plain, bool pluses);

// The bytes behind gzip. Throws when there are none.
QByteArray GZDecompressStr(const QByteArray &packed);

// Lets the windows live for so many milliseconds.
void SafeDelay(int milliseconds);

qint64 SecondsToNow(const QDateTime &moment);
