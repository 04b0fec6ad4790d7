#pragma once

#include "exchange/nodes/Sockets.h"

#include <atomic>
#include <functional>
#include <thread>

// The one thread of a connection. It sends and receives messages and keeps the beat, also while the program is busy.
// A message travels behind its length in 4 bytes.
class ConnectionThread
{
public:
    static inline std::chrono::milliseconds BeatInterval{ 2000 };

    enum State { Opening, Open, Broken };

    // All are called in the thread.
    struct Work
    {
        std::function<void()> beat; // in this interval, after startBeat()
        std::function<QByteArray()> nextMessage = {}; // with its length; empty when there is none
        std::function<bool(const QByteArray &)> received = {}; // says whether it was sound
        std::function<void()> stateChanged = {};
    };

    explicit ConnectionThread(const Work &work); // the beat only
    ConnectionThread(const Work &work, const QString &ip, int port, Deadline opened);
    ~ConnectionThread();

    void startBeat() { m_beating = true; }
    void wake(); // there are messages to send
    // It may still have to finish what it is doing.
    void stop();
    bool hasEnded() const { return m_ended; }
    State state() const { return m_state; }
    QString localAddress() const { return ::localAddress(m_socket); }

private:
    void run();
    void become(State state);
    bool exchange();
    bool takeMessages();

    const Work m_work;
    const int m_wake;
    std::atomic<int> m_socket = -1;
    std::atomic<State> m_state = Opening;
    std::atomic<bool> m_beating = false;
    std::atomic<bool> m_stopped = false;
    std::atomic<bool> m_ended = false;
    QByteArray m_incoming;
    QByteArray m_outgoing;
    std::thread m_thread;
};
