#include "exchange/nodes/ConnectionThread.h"

#include "exchange/parcel/Bytes.h"

#include <poll.h>
#include <sys/eventfd.h>
#include <unistd.h>

constexpr qsizetype PieceSize = 32 * 1024;
constexpr qsizetype LengthSize = 4;

ConnectionThread::ConnectionThread(const Work &work)
    : m_work(work)
    , m_wake(eventfd(0, EFD_NONBLOCK | EFD_CLOEXEC))
    , m_thread([this] { run(); })
{
}

ConnectionThread::ConnectionThread(const Work &work, const QString &ip, int port, Deadline opened)
    : m_work(work)
    , m_wake(eventfd(0, EFD_NONBLOCK | EFD_CLOEXEC))
    , m_thread([=, this] {
        m_socket = openSocket(ip, port, {}, opened, m_stopped);
        become(m_socket < 0 ? Broken : Open);
        run();
    })
{
}

ConnectionThread::~ConnectionThread()
{
    stop();
    m_thread.join();
    int socket = m_socket;
    closeSocket(socket);
    close(m_wake);
}

void ConnectionThread::become(State state)
{
    m_state = state;
    m_work.stateChanged();
}

void ConnectionThread::wake() { eventfd_write(m_wake, 1); }

void ConnectionThread::stop()
{
    m_stopped = true;
    wake();
}

void ConnectionThread::run()
{
    Deadline nextBeat = Clock::now() + BeatInterval;
    while (!m_stopped && m_state != Broken) {
        const auto pause = std::chrono::ceil<std::chrono::milliseconds>(nextBeat - Clock::now()).count();
        const short events = m_outgoing.isEmpty() ? POLLIN : POLLIN | POLLOUT;
        pollfd entries[] = { { m_wake, POLLIN, 0 }, { m_socket, events, 0 } };
        poll(entries, 2, int(qMax<qint64>(pause, 0)));
        eventfd_t wakes;
        eventfd_read(m_wake, &wakes);

        if (Clock::now() >= nextBeat) {
            if (m_beating)
                m_work.beat();
            nextBeat = Clock::now() + BeatInterval;
        }
        if (m_socket >= 0 && !m_stopped && !exchange())
            become(Broken);
    }
    m_ended = true;
}

bool ConnectionThread::exchange()
{
    const Ready ready = receiveSome(m_socket, m_incoming, PieceSize, Clock::now());
    if (!takeMessages() || ready == Ready::Broken)
        return false;

    for (;;) {
        if (m_outgoing.isEmpty())
            m_outgoing = m_work.nextMessage();
        if (m_outgoing.isEmpty())
            return true;
        const qsizetype sent = sendSome(m_socket, m_outgoing);
        if (sent <= 0)
            return sent == 0;
        m_outgoing.remove(0, sent);
    }
}

bool ConnectionThread::takeMessages()
{
    while (m_incoming.size() >= LengthSize) {
        const auto length = numberIn<quint32>(m_incoming);
        if (length < 1 || length > MaxFormSize)
            return false;
        if (m_incoming.size() < LengthSize + length)
            return true;
        if (!m_work.received(m_incoming.sliced(LengthSize, length)))
            return false;
        m_incoming.remove(0, LengthSize + length);
    }
    return true;
}
