#include "exchange/parcel/Compression.h"

#include "exchange/parcel/Bytes.h"
#include "exchange/parcel/Errors.h"

#include <lzo/lzo1x.h>
#include <memory>
#include <vector>
#include <zlib.h>

using namespace Qt::StringLiterals;

static const QByteArray LzoEndMarker("\x11\0\0", 3);

QByteArray zipped(QByteArrayView plain)
{
    uLongf size = compressBound(plain.size());
    QByteArray packed(qsizetype(size), Qt::Uninitialized);
    if (compress(reinterpret_cast<Bytef *>(packed.data()), &size, reinterpret_cast<const Bytef *>(plain.data()),
            plain.size())
        != Z_OK)
        throw ParcelError(u"Zip failed."_s);
    packed.truncate(size);
    return packed;
}

static std::optional<QByteArray> inflated(QByteArrayView packed, int windowBits)
{
    z_stream stream = {};
    stream.next_in = reinterpret_cast<Bytef *>(const_cast<char *>(packed.data()));
    stream.avail_in = uInt(packed.size());
    if (inflateInit2(&stream, windowBits) != Z_OK)
        return {};
    const std::unique_ptr<z_stream, int (*)(z_stream *)> ended(&stream, inflateEnd);

    QByteArray plain;
    for (qint64 room = qMax<qint64>(4096, packed.size() * 4);; room = plain.size()) {
        const qint64 done = plain.size();
        room = qMin(room, MaxFormSize + 1 - done);
        plain.resize(done + room);
        stream.next_out = reinterpret_cast<Bytef *>(plain.data() + done);
        stream.avail_out = uInt(room);
        const int result = inflate(&stream, Z_NO_FLUSH);
        plain.chop(stream.avail_out);
        if (plain.size() > MaxFormSize)
            return {};
        if (result == Z_STREAM_END)
            return plain;
        if (result != Z_OK || stream.avail_out > 0)
            return {};
    }
}

std::optional<QByteArray> unzipped(QByteArrayView packed) { return inflated(packed, MAX_WBITS); }

std::optional<QByteArray> gunzipped(QByteArrayView packed)
{
    constexpr int gzip = 16;
    return inflated(packed, MAX_WBITS + gzip);
}

QByteArray lzoPacked(QByteArrayView plain)
{
    QByteArray packed;
    if (plain.size() < 32768) {
        appendNumber<quint16>(packed, plain.size());
    } else {
        appendNumber<quint16>(packed, plain.size() % 32768 + 32768);
        appendNumber<quint16>(packed, plain.size() / 32768);
    }
    if (plain.isEmpty())
        return packed;

    const qsizetype head = packed.size();
    packed.resize(head + plain.size() + plain.size() / 8 + 71);
    std::vector<char> workspace(LZO1X_1_MEM_COMPRESS);
    lzo_uint size = 0;
    lzo1x_1_compress(reinterpret_cast<const uchar *>(plain.data()), plain.size(),
        reinterpret_cast<uchar *>(packed.data() + head), &size, workspace.data());
    packed.truncate(head + size - LzoEndMarker.size());
    return packed;
}

std::optional<QByteArray> lzoUnpacked(QByteArrayView packed)
{
    ByteReader reader(packed);
    qint64 size = reader.number<quint16>();
    if (size >= 32768)
        size += (reader.number<quint16>() - 1) * 32768;
    // One packed byte stands for at most 255 plain ones.
    if (!reader.ok() || size < 0 || size > MaxFormSize || size / 256 > reader.left())
        return {};
    if (size == 0)
        return QByteArray();

    const QByteArray body = reader.bytes(reader.left()).toByteArray() + LzoEndMarker;
    QByteArray plain(size, Qt::Uninitialized);
    lzo_uint done = size;
    const int result = lzo1x_decompress_safe(reinterpret_cast<const uchar *>(body.data()), body.size(),
        reinterpret_cast<uchar *>(plain.data()), &done, nullptr);
    if (result != LZO_E_OK || qint64(done) != size)
        return {};
    return plain;
}
