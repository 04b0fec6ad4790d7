#pragma once

#include <QByteArray>
#include <optional>

// Nothing when the bytes don't decode or would grow beyond MaxFormSize.

QByteArray zipped(QByteArrayView plain); // zlib
std::optional<QByteArray> unzipped(QByteArrayView packed);
std::optional<QByteArray> gunzipped(QByteArrayView packed);

// LZO1X-1 behind the plain length in 2 or 4 bytes, without the end marker of the stream.
QByteArray lzoPacked(QByteArrayView plain);
std::optional<QByteArray> lzoUnpacked(QByteArrayView packed);
