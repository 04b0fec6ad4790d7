#include "exchange/nodes/HttpExchange.h"

#include "exchange/parcel/Bytes.h"
#include "exchange/parcel/Utilities.h"

constexpr qsizetype PieceSize = 16 * 1024;
constexpr qsizetype MaxHeadSize = 64 * 1024;

static int statusIn(const QByteArray &head)
{
    bool ok = false;
    const int status = head.first(head.indexOf('\r')).split(' ').value(1).toInt(&ok);
    return ok ? status : 500;
}

// -1 when it isn't told.
static qint64 lengthIn(const QByteArray &head)
{
    bool ok = false;
    const qint64 length = HttpHeaderField("content-length:", head).split(';').first().trimmed().toLongLong(&ok);
    return ok ? length : -1;
}

static HttpReply::Fault faultOf(Ready ready)
{
    return ready == Ready::Yes ? HttpReply::None : ready == Ready::Late ? HttpReply::Late : HttpReply::Broken;
}

static HttpReply::Fault receive(int socket, HttpReply &reply, const HttpLimits &limits)
{
    const Deadline deadline = Clock::now() + limits.time;
    QByteArray &bytes = reply.content;
    qsizetype headSize = 0;
    while (headSize <= 0) {
        const qsizetype seen = qMax<qsizetype>(bytes.size() - 3, 0);
        if (const Ready ready = receiveSome(socket, bytes, PieceSize, deadline); ready != Ready::Yes)
            return faultOf(ready);
        headSize = bytes.indexOf("\r\n\r\n", seen) + 4;
        if (headSize < 4)
            headSize = 0;
        if (headSize == 0 && bytes.size() > MaxHeadSize)
            return HttpReply::Broken;
    }
    const QByteArray head = bytes.first(headSize);
    bytes.remove(0, headSize);
    reply.status = statusIn(head);
    const qint64 length = lengthIn(head);
    if (length < 0 && !limits.lengthRequired)
        return HttpReply::None;
    if (length < 0 || length > MaxFormSize)
        return HttpReply::NoLength;

    // A length is only a promise: the room grows with what really comes.
    while (bytes.size() < length) {
        const qsizetype piece = qMin<qsizetype>(length - bytes.size(), qMax(PieceSize, bytes.size()));
        if (const Ready ready = receiveSome(socket, bytes, piece, deadline); ready != Ready::Yes)
            return faultOf(ready);
    }
    bytes.truncate(length);
    return HttpReply::None;
}

HttpReply httpExchange(int socket, QByteArrayView head, QByteArrayView body, const HttpLimits &limits)
{
    HttpReply reply;
    if (sendAll(socket, head, body, Clock::now() + limits.time) != Ready::Yes)
        reply.fault = HttpReply::SendFailed;
    else
        reply.fault = receive(socket, reply, limits);
    return reply;
}
