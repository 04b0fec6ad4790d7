#include "exchange/nodes/Sockets.h"

#include <arpa/inet.h>
#include <cerrno>
#include <netinet/tcp.h>
#include <poll.h>
#include <sys/uio.h>
#include <unistd.h>

template <class Value> static void setOption(int socket, int level, int name, Value value)
{
    setsockopt(socket, level, name, &value, sizeof value);
}

void setForcedClose(int socket, bool forced) { setOption(socket, SOL_SOCKET, SO_LINGER, linger{ forced, 0 }); }

static Ready waitFor(int socket, short events, Deadline deadline)
{
    for (;;) {
        const auto left = std::chrono::ceil<std::chrono::milliseconds>(deadline - Clock::now()).count();
        if (left <= 0)
            return Ready::Late;
        pollfd entry{ socket, events, 0 };
        const int count = poll(&entry, 1, int(qMin<qint64>(left, 60'000)));
        if (count > 0)
            return entry.revents & events ? Ready::Yes : Ready::Broken;
        if (count < 0 && errno != EINTR)
            return Ready::Broken;
    }
}

static bool connectTo(int socket, const QString &ip, int port, Deadline deadline, const std::atomic<bool> &stopped)
{
    sockaddr_in address = {};
    address.sin_family = AF_INET;
    address.sin_port = htons(quint16(port));
    if (inet_aton(ip.toLatin1().constData(), &address.sin_addr) == 0)
        return false;
    if (connect(socket, reinterpret_cast<sockaddr *>(&address), sizeof address) == 0)
        return true;
    int error = errno;
    Ready answered = error == EINPROGRESS ? Ready::Late : Ready::Broken;
    while (answered == Ready::Late && !stopped && Clock::now() < deadline)
        answered = waitFor(socket, POLLOUT, std::min(deadline, Clock::now() + std::chrono::milliseconds(100)));
    socklen_t size = sizeof error;
    return answered == Ready::Yes && getsockopt(socket, SOL_SOCKET, SO_ERROR, &error, &size) == 0 && error == 0;
}

int openSocket(
    const QString &ip, int port, const SocketSettings &settings, Deadline deadline, const std::atomic<bool> &stopped)
{
    int socket = ::socket(AF_INET, SOCK_STREAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0);
    if (socket < 0)
        return -1;
    setForcedClose(socket, settings.ForcedClose);
    setOption(socket, IPPROTO_TCP, TCP_NODELAY, int(settings.NoDelay));
    if (settings.SendBufferSize > 0)
        setOption(socket, SOL_SOCKET, SO_SNDBUF, settings.SendBufferSize);
    if (settings.ReceiveBufferSize > 0)
        setOption(socket, SOL_SOCKET, SO_RCVBUF, settings.ReceiveBufferSize);
    if (!connectTo(socket, ip, port, deadline, stopped))
        closeSocket(socket);
    return socket;
}

void closeSocket(int &socket)
{
    if (socket >= 0)
        close(socket);
    socket = -1;
}

void breakSocket(int socket) { shutdown(socket, SHUT_RDWR); }

bool isQuiet(int socket)
{
    char byte;
    return recv(socket, &byte, 1, MSG_PEEK) < 0 && errno == EAGAIN;
}

QString localAddress(int socket)
{
    sockaddr_in address = {};
    socklen_t size = sizeof address;
    char text[INET_ADDRSTRLEN] = {};
    if (getsockname(socket, reinterpret_cast<sockaddr *>(&address), &size) == 0)
        inet_ntop(AF_INET, &address.sin_addr, text, sizeof text);
    return QString::fromLatin1(text);
}

qsizetype sendSome(int socket, QByteArrayView head, QByteArrayView body)
{
    iovec parts[] = { { const_cast<char *>(head.data()), size_t(head.size()) },
        { const_cast<char *>(body.data()), size_t(body.size()) } };
    msghdr message = {};
    message.msg_iov = parts;
    message.msg_iovlen = 2;
    const qsizetype sent = sendmsg(socket, &message, MSG_NOSIGNAL);
    return sent >= 0 ? sent : errno == EAGAIN || errno == EINTR ? 0 : -1;
}

Ready sendAll(int socket, QByteArrayView head, QByteArrayView body, Deadline deadline)
{
    for (;;) {
        const qsizetype sent = sendSome(socket, head, body);
        if (sent < 0)
            return Ready::Broken;
        const qsizetype ofHead = qMin(sent, head.size());
        head = head.sliced(ofHead);
        body = body.sliced(sent - ofHead);
        if (head.isEmpty() && body.isEmpty())
            return Ready::Yes;
        if (const Ready ready = waitFor(socket, POLLOUT, deadline); ready != Ready::Yes)
            return ready;
    }
}

Ready receiveSome(int socket, QByteArray &bytes, qsizetype most, Deadline deadline)
{
    for (;;) {
        const qsizetype before = bytes.size();
        bytes.resize(before + most);
        const qsizetype received = recv(socket, bytes.data() + before, most, 0);
        const int error = errno;
        bytes.truncate(before + qMax<qsizetype>(received, 0));
        if (received > 0)
            return Ready::Yes;
        if (received == 0 || (error != EAGAIN && error != EINTR))
            return Ready::Broken;
        if (const Ready ready = waitFor(socket, POLLIN, deadline); ready != Ready::Yes)
            return ready;
    }
}
