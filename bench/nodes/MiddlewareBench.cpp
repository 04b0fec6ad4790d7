// Sends 1,000 small tasks and a file of 200 MB to a node in another process, beside the same bytes over a bare socket.

#include "exchange/nodes/FileTransfer.h"
#include "platform/data/Files.h"
#include "tests/exchange/nodes/Client.h"

#include <QCoreApplication>
#include <QElapsedTimer>
#include <QRandomGenerator>
#include <QTemporaryDir>
#include <QThread>
#include <algorithm>
#include <arpa/inet.h>
#include <csignal>
#include <cstdio>
#include <fcntl.h>
#include <source_location>
#include <sys/prctl.h>
#include <unistd.h>

using namespace Qt::StringLiterals;

constexpr int TaskCount = 1000;
constexpr int Rounds = 21;
constexpr qint64 FileSize = 200'000'000;
constexpr int BlockSize = 1024 * 1024;
constexpr int CutAfter = 90; // blocks

static void check(bool ok, std::source_location place = std::source_location::current())
{
    if (ok)
        return;
    std::fprintf(stderr, "Line %u went wrong.\n", place.line());
    std::exit(1);
}

// Runs the node by itself, so that its work isn't counted as ours. It goes away for a while in the middle of a file.
static void startNode(TestNode::Ports &ports)
{
    int pipe[2];
    check(::pipe(pipe) == 0);
    if (fork() == 0) {
        prctl(PR_SET_PDEATHSIG, SIGTERM);
        TestNode node;
        std::atomic<int> blocks = 0;
        std::atomic<Deadline> back = Deadline();
        node.rememberNothing();
        node.answerTasks([&](const TParcel &task) {
            if (task.text(u"FileName") == u"cut" && task.has(u"BlockData") && ++blocks == CutAfter)
                back = Clock::now() + std::chrono::milliseconds(300);
            if (Clock::now() < back.load())
                node.cut();
            return node.moveFile(task);
        });
        check(write(pipe[1], &node.ports, sizeof ports) == sizeof ports);
        for (;;)
            pause();
    }
    check(read(pipe[0], &ports, sizeof ports) == sizeof ports);
}

static TParcel smallTask(const TUserConnection &connection)
{
    TParcel task;
    connection.PutAuthInfo(task, u"Node1"_s);
    put(task,
        { { u"TaskId"_s, 107 }, { u"DatabaseId"_s, u"shop"_s, TaskGoods::Secret },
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

// Sends the same request again and again, and waits for the short reply to each.
static void exchange(int socket, const QByteArray &request, int times)
{
    static const qsizetype replySize
        = TestNode::httpReply(TParcel{ { u"ProcessResult"_s, true } }.SaveToStream()).size();
    char reply[4096];
    for (int i = 0; i < times; ++i) {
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

static int bareSocket(int port)
{
    const int socket = openSocket(u"127.0.0.1"_s, port, {}, Clock::now() + std::chrono::seconds(5));
    check(socket >= 0 && fcntl(socket, F_SETFL, 0) == 0);
    return socket;
}

static QByteArray httpRequest(const TParcel &task)
{
    const QByteArray body = task.SaveToStream();
    return "POST / HTTP/1.1\r\nContent-Length: " + QByteArray::number(body.size()) + "\r\n\r\n" + body;
}

static void measureTasks(TUserConnection &connection, int port)
{
    const QByteArray request = httpRequest(smallTask(connection));
    const int socket = bareSocket(port);
    QList<double> ours;
    QList<double> bare;
    for (int round = 0; round < Rounds; ++round) {
        bare += milliseconds([&] { exchange(socket, request, TaskCount); });
        ours += milliseconds([&] { sendTasks(connection); });
    }
    std::printf("%d small tasks %.1f ms; the same over a bare socket %.1f ms: %.2f of its speed\n", TaskCount,
        middle(ours), middle(bare), middle(bare) / middle(ours));
}

static void measureFile(TUserConnection &connection, int port)
{
    const QTemporaryDir folder;
    const QString up = folder.filePath(u"up"_s);
    const QString down = folder.filePath(u"down"_s);
    QByteArray content(FileSize, Qt::Uninitialized);
    QRandomGenerator(1).fillRange(reinterpret_cast<quint32 *>(content.data()), FileSize / 4);
    check(writeFile(up, content));

    const TParcel block{ { u"TaskId"_s, 36 }, { u"FileName"_s, u"bare"_s },
        { u"BlockData"_s, content.first(BlockSize) } };
    const int socket = bareSocket(port);
    const double bare = milliseconds([&] { exchange(socket, httpRequest(block), FileSize / BlockSize); });

    TFileTransfer files;
    files.UserConnection = &connection;
    files.TargetNodeId = u"Node1"_s;
    const double sent = milliseconds([&] { check(files.UploadFile(up, u"file"_s)); });
    const double received = milliseconds([&] { check(files.DownloadFile(u"file"_s, down)); });
    check(readFile(down) == content);
    std::printf("200 MB up %.0f ms, down %.0f ms; the same over a bare socket %.0f ms\n", sent, received, bare);

    int times = 0;
    std::string places;
    for (int first = 0; !files.UploadFile(up, u"cut"_s, first); first = files.FirstMissingBlock()) {
        check(++times < 20);
        places += " " + std::to_string(files.FirstMissingBlock());
        QThread::msleep(100);
        do
            QCoreApplication::processEvents();
        while (connection.Connected || !connection.Connect());
    }
    check(times > 0 && files.DownloadFile(u"cut"_s, down) && readFile(down) == content);
    std::printf("cut off, and taken up again at block%s: complete\n", places.c_str());
}

int main(int argc, char **argv)
{
    TestNode::Ports ports;
    startNode(ports);
    QCoreApplication application(argc, argv);
    {
        TUserConnection connection;
        aim(connection, ports);
        check(connection.Connect());
        measureTasks(connection, ports.tasks);
        measureFile(connection, ports.tasks);
    }
}
