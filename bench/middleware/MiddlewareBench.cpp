// Sends 1,000 small tasks to a node in another process, beside the same bytes over a bare socket.

#include "shared/middleware/TaskCommit.h"
#include "tests/shared/middleware/Client.h"

#include <QCoreApplication>
#include <QElapsedTimer>
#include <algorithm>
#include <arpa/inet.h>
#include <csignal>
#include <fcntl.h>
#include <cstdio>
#include <unistd.h>

using namespace Qt::StringLiterals;

constexpr int TaskCount = 1000;
constexpr int Rounds = 21;

static void check(bool ok)
{
    if (!ok)
        std::abort();
}

// Runs the node by itself, so that its work isn't counted as ours. Returns its process.
static pid_t startNode(TestNode::Ports &ports)
{
    int pipe[2];
    check(::pipe(pipe) == 0);
    const pid_t process = fork();
    if (process == 0) {
        const TestNode node;
        check(write(pipe[1], &node.ports, sizeof ports) == sizeof ports);
        for (;;)
            pause();
    }
    check(read(pipe[0], &ports, sizeof ports) == sizeof ports);
    return process;
}

static TParcel smallTask(const TUserConnection &connection)
{
    TParcel task;
    connection.PutAuthInfo(task, u"Node1"_s);
    put(task, { { u"TaskId"_s, 107 }, { u"DatabaseId"_s, u"shop"_s, TaskGoods::Secret },
                  { u"SQLCommand"_s, u"update spkfk set lshj = 12.5 where spid = 'SPH00000012'"_s },
                  { u"CommandTimeout"_s, 30 } });
    return task;
}

static void sendTasks(TUserConnection &connection)
{
    for (int i = 0; i < TaskCount; ++i) {
        const CommitResult result = RemoteExecute(connection, u"Node1"_s, smallTask(connection), 30);
        TParcel reply;
        check(result && reply.LoadFromStream(result.reply) && reply.flag(u"ProcessResult"));
    }
}

static void sendBytes(int socket, const QByteArray &request, qsizetype replySize)
{
    char reply[4096];
    for (int i = 0; i < TaskCount; ++i) {
        check(write(socket, request.constData(), request.size()) == request.size());
        for (qsizetype size = 0; size < replySize;)
            size += read(socket, reply, sizeof reply);
    }
}

template <class Work> double milliseconds(const Work &work)
{
    QElapsedTimer timer;
    timer.start();
    work();
    return timer.nsecsElapsed() / 1e6;
}

static double middle(QList<double> times)
{
    std::ranges::sort(times);
    return times[times.size() / 2];
}

int main(int argc, char **argv)
{
    TestNode::Ports ports;
    const pid_t node = startNode(ports);
    QCoreApplication application(argc, argv);
    TUserConnection connection;
    aim(connection, ports);
    check(connection.Connect());

    const QByteArray body = smallTask(connection).SaveToStream();
    const QByteArray request = "POST / HTTP/1.1\r\nContent-Length: " + QByteArray::number(body.size())
        + "\r\n\r\n" + body;
    const QByteArray reply = TestNode::httpReply(TParcel { { u"ProcessResult"_s, true } }.SaveToStream());
    const int socket = openSocket(u"127.0.0.1"_s, ports.tasks, {}, Clock::now() + std::chrono::seconds(5));
    fcntl(socket, F_SETFL, 0);

    QList<double> ours;
    QList<double> bare;
    for (int round = 0; round < Rounds; ++round) {
        bare += milliseconds([&] { sendBytes(socket, request, reply.size()); });
        ours += milliseconds([&] { sendTasks(connection); });
    }
    std::printf("%d small tasks: %.1f ms; the same over a bare socket: %.1f ms; %.2f of its speed\n", TaskCount,
        middle(ours), middle(bare), middle(bare) / middle(ours));
    connection.Disconnect();
    kill(node, SIGTERM);
}
