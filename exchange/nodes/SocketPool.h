#pragma once

#include "exchange/nodes/Sockets.h"

#include <QList>
#include <atomic>
#include <condition_variable>
#include <functional>
#include <mutex>
#include <thread>

// Keeps connections to nodes open between tasks, and closes those that nobody needs any more. Any thread may use it; a
// socket belongs to whom it was handed until it is freed.
class TSocketPool
{
public:
    explicit TSocketPool(const SocketSettings &settings = {}, int keepAliveSeconds = 60)
        : Settings(settings)
        , KeepAliveSeconds(keepAliveSeconds)
    {
    }
    ~TSocketPool() { FreeAndCloseAll(); }

    // To be set before the first use.
    SocketSettings Settings;
    std::atomic<int> KeepAliveSeconds;
    static inline std::chrono::milliseconds SweepInterval{ 5000 };

    // A connection that was used before, or a new one; -1 when none can be made within 5 seconds.
    int AllocSocket(const QString &ip, int port);
    void FreeSocket(int socket); // for the next one who asks
    void FreeAndCloseMe(int &socket);
    void FreeAndCloseSocket(int &socket); // and the idle ones to the same node, which is presumed gone
    void FreeAndDelayCloseSocket(int socket, int delaySeconds); // nobody else gets it
    // Those in use break, so that whoever waits on them goes on.
    void FreeAndCloseSockets(const QString &ip, int port);
    void FreeAndCloseAll();
    int ActiveSocketCount() const;

private:
    struct Entry
    {
        int socket;
        QString ip;
        int port;
        Deadline idleSince = {}; // while nobody has it
        bool allocated = true;
        bool broken = false;
    };
    int takeIdle(const QString &ip, int port);
    void release(int socket, const std::function<void(Entry &)> &change);
    void close(const std::function<bool(const Entry &)> &chosen);
    void closeOldOnes(const std::stop_token &ended);

    mutable std::mutex m_lock;
    std::condition_variable_any m_tick;
    QList<Entry> m_entries;
    std::jthread m_closer;
};
