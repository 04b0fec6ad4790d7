#include "exchange/nodes/SocketPool.h"

#include <cmath>

using namespace std::chrono_literals;

constexpr auto ConnectLimit = 5s;

int TSocketPool::takeIdle(const QString &ip, int port)
{
    const std::lock_guard lock(m_lock);
    for (qsizetype i = m_entries.size() - 1; i >= 0; --i) {
        Entry &entry = m_entries[i];
        if (entry.allocated || entry.ip != ip || entry.port != port)
            continue;
        if (isQuiet(entry.socket)) {
            entry.allocated = true;
            return entry.socket;
        }
        closeSocket(entry.socket);
        m_entries.removeAt(i);
    }
    return -1;
}

int TSocketPool::AllocSocket(const QString &ip, int port)
{
    int socket = takeIdle(ip, port);
    if (socket >= 0)
        return socket;
    socket = openSocket(ip, port, Settings, Clock::now() + ConnectLimit);
    if (socket < 0)
        return -1;
    const std::lock_guard lock(m_lock);
    m_entries.append({ socket, ip, port });
    if (!m_closer.joinable())
        m_closer = std::jthread([this](const std::stop_token &ended) { closeOldOnes(ended); });
    return socket;
}

void TSocketPool::release(int socket, const std::function<void(Entry &)> &change)
{
    const std::lock_guard lock(m_lock);
    for (qsizetype i = 0; i < m_entries.size(); ++i) {
        Entry &entry = m_entries[i];
        if (entry.socket != socket || !entry.allocated)
            continue;
        entry.allocated = false;
        entry.idleSince = Clock::now();
        change(entry);
        if (entry.broken) {
            closeSocket(entry.socket);
            m_entries.removeAt(i);
        }
        return;
    }
}

void TSocketPool::close(const std::function<bool(const Entry &)> &chosen)
{
    const std::lock_guard lock(m_lock);
    for (Entry &entry : m_entries) {
        if (!chosen(entry))
            continue;
        entry.broken = true;
        if (entry.allocated)
            breakSocket(entry.socket);
        else
            closeSocket(entry.socket);
    }
    m_entries.removeIf([](const Entry &entry) { return entry.socket < 0; });
}

void TSocketPool::FreeSocket(int socket)
{
    release(socket, [](Entry &) {});
}

void TSocketPool::FreeAndCloseMe(int &socket)
{
    release(socket, [](Entry &entry) { entry.broken = true; });
    socket = -1;
}

void TSocketPool::FreeAndCloseSocket(int &socket)
{
    Entry node{};
    release(socket, [&](Entry &entry) {
        node = entry;
        entry.broken = true;
    });
    socket = -1;
    close([&](const Entry &entry) { return !entry.allocated && entry.ip == node.ip && entry.port == node.port; });
}

void TSocketPool::FreeAndDelayCloseSocket(int socket, int delaySeconds)
{
    release(socket, [&](Entry &entry) {
        entry.ip.clear();
        entry.idleSince -= std::chrono::seconds(KeepAliveSeconds - delaySeconds);
    });
}

void TSocketPool::FreeAndCloseSockets(const QString &ip, int port)
{
    close([&](const Entry &entry) { return entry.ip == ip && entry.port == port; });
}

void TSocketPool::FreeAndCloseAll()
{
    close([](const Entry &) { return true; });
}

int TSocketPool::ActiveSocketCount() const
{
    const std::lock_guard lock(m_lock);
    return int(m_entries.size());
}

void TSocketPool::closeOldOnes(const std::stop_token &ended)
{
    while (!ended.stop_requested()) {
        {
            std::unique_lock lock(m_lock);
            m_tick.wait_for(lock, ended, SweepInterval, [] { return false; });
        }
        const auto oldest = Clock::now() - std::chrono::seconds(KeepAliveSeconds);
        close([&](const Entry &entry) { return !entry.allocated && entry.idleSince <= oldest; });
    }
}
