#pragma once

#include <QByteArray>
#include <QString>
#include <atomic>
#include <chrono>

// TCP connections as plain handles. Every call ends by itself: at its deadline, or when the connection breaks.

using Clock = std::chrono::steady_clock;
using Deadline = Clock::time_point;

struct SocketSettings
{
    bool NoDelay = true;
    bool ForcedClose = true; // closing drops what is still under way
    int SendBufferSize = 0; // 0: as the system has it
    int ReceiveBufferSize = 0;
};

// -1 when nobody answers there until the deadline, or until somebody has stopped it.
int openSocket(const QString &ip, int port, const SocketSettings &settings, Deadline deadline,
    const std::atomic<bool> &stopped = false);
void closeSocket(int &socket);
void setForcedClose(int socket, bool forced);
// Whoever waits on it, in any thread, finds it broken.
void breakSocket(int socket);
// Open, and the other side has nothing left to say.
bool isQuiet(int socket);
QString localAddress(int socket);

enum class Ready { Yes, Late, Broken };

// How many bytes of the two went out at once; -1 when it is broken.
qsizetype sendSome(int socket, QByteArrayView head, QByteArrayView body = {});
// Sends both, one behind the other.
Ready sendAll(int socket, QByteArrayView head, QByteArrayView body, Deadline deadline);
// Appends what arrives first, at most so many bytes.
Ready receiveSome(int socket, QByteArray &bytes, qsizetype most, Deadline deadline);
