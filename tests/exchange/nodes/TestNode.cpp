#include "tests/exchange/nodes/TestNode.h"

#include "exchange/parcel/Compression.h"
#include "exchange/parcel/Fish.h"

#include <arpa/inet.h>
#include <sys/socket.h>
#include <unistd.h>

using namespace Qt::StringLiterals;

static int listener()
{
    const int socket = ::socket(AF_INET, SOCK_STREAM, 0);
    sockaddr_in address = {};
    address.sin_family = AF_INET;
    address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    bind(socket, reinterpret_cast<sockaddr *>(&address), sizeof address);
    listen(socket, 64);
    return socket;
}

static int portOf(int socket)
{
    sockaddr_in address = {};
    socklen_t size = sizeof address;
    getsockname(socket, reinterpret_cast<sockaddr *>(&address), &size);
    return ntohs(address.sin_port);
}

static bool readMore(int socket, QByteArray &bytes)
{
    char piece[65536];
    const ssize_t count = recv(socket, piece, sizeof piece, 0);
    if (count > 0)
        bytes.append(piece, count);
    return count > 0;
}

static bool sendAll(int socket, const QByteArray &bytes)
{
    for (qsizetype done = 0; done < bytes.size();) {
        const ssize_t sent = send(socket, bytes.constData() + done, bytes.size() - done, MSG_NOSIGNAL);
        if (sent <= 0)
            return false;
        done += sent;
    }
    return true;
}

// What stands behind a length in 4 bytes.
static std::optional<QByteArray> readFrame(int socket, QByteArray &bytes)
{
    while (bytes.size() < 4 || bytes.size() < 4 + qFromLittleEndian<qint32>(bytes.constData()))
        if (!readMore(socket, bytes))
            return {};
    const qint32 length = qFromLittleEndian<qint32>(bytes.constData());
    const QByteArray frame = bytes.sliced(4, length);
    bytes.remove(0, 4 + length);
    return frame;
}

static TParcel parcelIn(const QByteArray &form)
{
    TParcel parcel;
    parcel.SetEncryptKey(TestNode::Key);
    parcel.LoadFromStream(form);
    return parcel;
}

TestNode::TestNode()
    : ports{ portOf(m_listeners[0] = listener()), portOf(m_listeners[1] = listener()),
        portOf(m_listeners[2] = listener()) }
{
    const Talk talks[] = { &TestNode::talkAddresses, &TestNode::talkMessages, &TestNode::talkTasks };
    for (int i = 0; i < 3; ++i)
        m_listening[i] = std::thread([=, this] { listenOn(m_listeners[i], talks[i]); });
}

TestNode::~TestNode()
{
    m_ended = true;
    for (const int listener : m_listeners)
        shutdown(listener, SHUT_RDWR);
    for (std::thread &thread : m_listening)
        thread.join();
    cut();
    for (std::thread &thread : m_talks)
        thread.join();
    for (const int listener : m_listeners)
        close(listener);
    for (const int socket : m_sockets)
        close(socket);
}

void TestNode::listenOn(int listener, Talk talk)
{
    while (!m_ended) {
        const int socket = accept(listener, nullptr, nullptr);
        if (socket < 0)
            return;
        const std::lock_guard lock(m_lock);
        m_sockets.append(socket);
        m_talks.emplace_back([=, this] {
            (this->*talk)(socket);
            shutdown(socket, SHUT_RDWR);
        });
    }
}

void TestNode::cut()
{
    const std::lock_guard lock(m_lock);
    for (const int socket : m_sockets)
        shutdown(socket, SHUT_RDWR);
    m_messageSockets.clear();
}

template <class Member> Member TestNode::copyOf(const Member &member) const
{
    const std::lock_guard lock(m_lock);
    return member;
}

void TestNode::talkAddresses(int socket)
{
    QByteArray bytes;
    while (const auto frame = readFrame(socket, bytes)) {
        ++m_addressQueries;
        const TParcel query = parcelIn(*frame);
        const auto nodes = copyOf(m_nodes);
        const auto found = nodes.find(query.GetEncryptStringGoods(u"NodeId"));
        const bool known = found != nodes.end() && query.GetIntegerGoods(u"TaskId") == 1
            && query.GetEncryptStringGoods(u"SystemFlag") == "Addressing_Request";
        QByteArray reply = (known ? found->second : failure({}, {})).SaveToStringWithLength();
        if (const auto mangle = copyOf(m_mangleAddress))
            reply = mangle(reply);
        sendAll(socket, reply);
    }
}

void TestNode::talkMessages(int socket)
{
    const auto greet = [&] {
        const TParcel greeting = copyOf(m_registration);
        if (!greeting.isEmpty())
            sendAll(socket, greeting.SaveToStringWithLength());
    };
    {
        const std::lock_guard lock(m_lock);
        m_messageSockets.append(socket);
    }
    greet();
    QByteArray bytes;
    while (const auto frame = readFrame(socket, bytes)) {
        const TParcel message = parcelIn(*frame);
        {
            const std::lock_guard lock(m_lock);
            m_messages.append(message);
        }
        if (message.GetIntegerGoods(u"RequestId") == 9999)
            greet();
        const auto told = copyOf(m_answerMessage);
        const TParcel answer = told ? told(message) : TParcel();
        if (!answer.isEmpty())
            sendAll(socket, answer.SaveToStringWithLength());
    }
}

void TestNode::talkTasks(int socket)
{
    ++m_taskConnections;
    QByteArray bytes;
    for (;;) {
        qsizetype end = 0;
        while ((end = bytes.indexOf("\r\n\r\n")) < 0)
            if (!readMore(socket, bytes))
                return;
        Request request;
        request.head = bytes.first(end + 4);
        const qsizetype at = request.head.indexOf("Content-Length: ") + 16;
        const qsizetype length = request.head.sliced(at, request.head.indexOf('\r', at) - at).toLongLong();
        while (bytes.size() < request.head.size() + length)
            if (!readMore(socket, bytes))
                return;
        request.body = bytes.sliced(request.head.size(), length);
        bytes.remove(0, request.head.size() + length);
        const QByteArray reply = replyTo(request);
        if (!reply.isEmpty() && !sendAll(socket, reply))
            return;
    }
}

QByteArray TestNode::replyTo(const Request &received)
{
    Request request = received;
    const bool enciphered = request.head.contains("X_Packeting: Yes\r\n");
    TFish cipher;
    if (enciphered) {
        cipher.InitialiseString(Key);
        request.body = cipher.DecMemory(request.body);
    }
    request.task = parcelIn(request.body);
    const QByteArray form = request.task.SaveToStream();
    if (request.body.sliced(form.size()).startsWith('\x01'))
        request.proxyTarget = request.body.sliced(form.size() + 1);
    if (m_remembers) {
        const std::lock_guard lock(m_lock);
        m_tasks.append(request);
    }

    TParcel answer{ { u"ProcessResult"_s, true } };
    if (request.task.GetIntegerGoods(u"TaskId") == 999)
        answer.set(u"ProcessResult"_s,
            request.task.GetEncryptStringGoods(u"UserId") == "anna"
                && request.task.GetEncryptStringGoods(u"UserPassword") == "secret");
    else if (const auto told = copyOf(m_answer))
        answer = told(request.task);
    QByteArray body = answer.SaveToStream();
    if (enciphered)
        body = cipher.EncMemory(body);
    const QByteArray reply = httpReply(body);
    const auto mangle = copyOf(m_mangle);
    return mangle ? mangle(reply) : reply;
}

void TestNode::answerTasks(const std::function<TParcel(const TParcel &)> &answer)
{
    const std::lock_guard lock(m_lock);
    m_answer = answer;
}

void TestNode::keepFiles()
{
    answerTasks([this](const TParcel &task) { return moveFile(task); });
}

QByteArray TestNode::file(const QString &name) const { return copyOf(m_files).value(name); }

TParcel TestNode::moveFile(const TParcel &task)
{
    const qint64 offset = task.integer(u"BlockOffset");
    const bool packed = task.flag(u"IsCompressed");
    QByteArray sent = task.GetBinaryGoods(u"BlockData");
    if (packed && !sent.isEmpty())
        sent = unzipped(sent).value_or(QByteArray());

    const std::lock_guard lock(m_lock);
    QByteArray &file = m_files[task.text(u"FileName")];
    TParcel reply{ { u"ProcessResult"_s, true } };
    switch (task.integer(u"TaskId")) {
    case 33:
        reply.set(u"FileSize"_s, qint64(file.size()));
        break;
    case 34:
        file.resize(task.integer(u"FileSize"));
        break;
    case 35: {
        const QByteArray block = file.sliced(offset, task.integer(u"BlockSize"));
        reply.set(u"BlockData"_s, packed ? zipped(block) : block);
        break;
    }
    case 36:
        file.replace(offset, sent.size(), sent);
    }
    return reply;
}

void TestNode::mangleReplies(const std::function<QByteArray(const QByteArray &)> &mangle)
{
    const std::lock_guard lock(m_lock);
    m_mangle = mangle;
}

void TestNode::mangleAddresses(const std::function<QByteArray(const QByteArray &)> &mangle)
{
    const std::lock_guard lock(m_lock);
    m_mangleAddress = mangle;
}

void TestNode::setRegistration(const TParcel &registration)
{
    const std::lock_guard lock(m_lock);
    m_registration = registration;
}

void TestNode::answerMessages(const std::function<TParcel(const TParcel &)> &answer)
{
    const std::lock_guard lock(m_lock);
    m_answerMessage = answer;
}

void TestNode::knowNode(const QByteArray &nodeId, const TParcel &whereabouts)
{
    const std::lock_guard lock(m_lock);
    m_nodes[nodeId] = whereabouts;
}

void TestNode::sendMessage(const QByteArray &bytes)
{
    for (const int socket : copyOf(m_messageSockets))
        sendAll(socket, bytes);
}

QList<TestNode::Request> TestNode::tasks() const { return copyOf(m_tasks); }

QList<TParcel> TestNode::messages() const { return copyOf(m_messages); }

void TestNode::forget()
{
    const std::lock_guard lock(m_lock);
    m_tasks.clear();
    m_messages.clear();
}

TParcel TestNode::registration()
{
    return { { u"ResponseId"_s, 9999 }, { u"ProcessResult"_s, true }, { u"ConnectionId"_s, qint64(77) },
        { u"PublicSessionId"_s, qint64(0) } };
}

QByteArray TestNode::httpReply(const QByteArray &body)
{
    return "HTTP/1.1 200 OK\r\nContent-Length: " + QByteArray::number(body.size()) + "\r\n\r\n" + body;
}

TParcel TestNode::failure(const QByteArray &code, const QByteArray &text)
{
    TParcel reply{ { u"ProcessResult"_s, false } };
    reply.SetEncryptKey(Key);
    reply.PutEncryptStringGoods(u"ErrorCode"_s, code);
    reply.PutEncryptStringGoods(u"ErrorText"_s, text);
    return reply;
}
