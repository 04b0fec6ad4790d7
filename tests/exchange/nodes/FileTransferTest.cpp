/*
 * Drives TFileTransfer and TRemoteFiles against a TestNode that records the requests it gets.
 * Before each test, init connects a new client to a new node and clears the record, so
 * node->tasks() holds just what the test itself sent. The tests then change the settings of the
 * client or, through answerTasks and mangleReplies, the replies of the node, and compare bytes,
 * progress, requests and error texts. Callbacks refer to locals of the test functions, so no
 * transfer may outlive the function that started it.
 */
#include "exchange/nodes/FileTransfer.h"
#include "exchange/nodes/RemoteFiles.h"
#include "exchange/parcel/Compression.h"
#include "platform/data/Files.h"
#include "tests/exchange/nodes/Client.h"

#include <QRandomGenerator>
#include <QTemporaryDir>
#include <QTest>
#include <QTimer>

using namespace Qt::StringLiterals;

constexpr int KiB = 1024;

class FileTransferTest : public QObject
{
    Q_OBJECT

private slots:
    void init();
    void cleanup();

    void goesUpAndDown_data();
    void goesUpAndDown();
    void choosesTheBlockSize_data();
    void choosesTheBlockSize();
    void writesTheRequest();
    void isTakenUpAgainAfterACut();
    void tellsWhatFailed();
    void refusesHalfBlocks();
    void oneAtATime();
    void endsWithItsWindow();
    void tellsAboutFiles();

private:
    QString path(const QString &name) const { return folder.filePath(name); }
    QString error();

    QTemporaryDir folder;
    std::unique_ptr<TestNode> node;
    std::unique_ptr<TUserConnection> connection;
    std::unique_ptr<TFileTransfer> files;
};

// Rounds up to whole 32-bit words for the generator and cuts off the surplus: size 5 makes 8
// bytes, filled as 2 words, of which 5 are returned. The fixed seed gives the same bytes on each
// run.
static QByteArray randomBytes(qsizetype size)
{
    QByteArray bytes(size + 3, '\0');
    QRandomGenerator(1).fillRange(reinterpret_cast<quint32 *>(bytes.data()), bytes.size() / 4);
    return bytes.first(size);
}

void FileTransferTest::init()
{
    node = std::make_unique<TestNode>();
    connection = std::make_unique<TUserConnection>();
    aim(*connection, node->ports);
    QVERIFY(connection->Connect());
    files = std::make_unique<TFileTransfer>();
    files->UserConnection = connection.get();
    files->TargetNodeId = u"Node1"_s;
    node->keepFiles();
    // Drops what Connect sent, so that the tests count their own requests only.
    node->forget();
}

void FileTransferTest::cleanup()
{
    files.reset();
    connection.reset();
    node.reset();
}

QString FileTransferTest::error()
{
    QString code;
    QString text;
    files->GetLastError(code, text);
    return code + u'-' + text;
}

void FileTransferTest::goesUpAndDown_data()
{
    QTest::addColumn<qint64>("size");
    QTest::addColumn<bool>("compressed");
    QTest::addColumn<bool>("proxy");
    QTest::newRow("empty") << qint64(0) << false << false;
    QTest::newRow("one byte") << qint64(1) << true << false;
    QTest::newRow("a whole block") << qint64(64 * KiB) << false << false;
    QTest::newRow("many") << qint64(12 * KiB * KiB + 5) << false << false;
    QTest::newRow("compressed, by proxy") << qint64(4 * KiB * KiB) << true << true;
}

void FileTransferTest::goesUpAndDown()
{
    QFETCH(qint64, size);
    QFETCH(bool, compressed);
    QFETCH(bool, proxy);
    const QByteArray content = randomBytes(size);
    QVERIFY(writeFile(path(u"up"_s), content));
    files->CompressBlock = compressed;
    if (proxy) {
        connection->RemotingProxy = true;
        files->TargetNodeId = u"Node2"_s;
    }
    QStringList events;
    int last = 0;
    files->OnUploadSuccess = [&] { events += u"up"_s; };
    files->OnDownloadSuccess = [&] { events += u"down"_s; };
    // Keeps the count only while it grows by exactly one and stays within the total; a skipped or
    // repeated step turns it into -1, which no block count equals.
    files->OnFileTransferProgress = [&](int all, int ok) { last = ok == last + 1 && ok <= all ? ok : -1; };
    QVERIFY2(files->UploadFile(path(u"up"_s), u"on the node"_s), qPrintable(error()));
    QCOMPARE(node->file(u"on the node"_s), content);
    // Rounded up: 64 KiB in blocks of 64 KiB gives (65536 + 65535) / 65536 = 1, and an empty file
    // gives 0.
    QCOMPARE(last, int((size + files->BlockSize - 1) / files->BlockSize));
    for (const TestNode::Request &request : node->tasks())
        QCOMPARE(request.proxyTarget, proxy ? "Node2"_ba : ""_ba);

    last = 0;
    // The old content is longer than the files of 0 and 1 byte, so bytes surviving behind the new
    // end would show.
    QVERIFY(writeFile(path(u"down"_s), "something longer than nothing"));
    QVERIFY2(files->DownloadFile(u"on the node"_s, path(u"down"_s)), qPrintable(error()));
    QCOMPARE(readFile(path(u"down"_s)), content);
    QCOMPARE(events, QStringList({ u"up"_s, u"down"_s }));
}

void FileTransferTest::choosesTheBlockSize_data()
{
    QTest::addColumn<int>("size"); // in KiB
    QTest::addColumn<int>("more");
    QTest::addColumn<int>("block");
    QTest::newRow("3 MiB") << 3072 << 0 << 64;
    QTest::newRow("more") << 3072 << 1 << 128;
    QTest::newRow("10 MiB") << 10240 << 0 << 128;
    QTest::newRow("30 MiB") << 30720 << 0 << 256;
    QTest::newRow("80 MiB") << 81920 << 0 << 512;
    QTest::newRow("above") << 81920 << 1 << 1024;
}

// A transfer that begins behind the last block sends none.
void FileTransferTest::choosesTheBlockSize()
{
    QFETCH(int, size);
    QFETCH(int, more);
    QFETCH(int, block);
    QFile file(path(u"large"_s));
    QVERIFY(file.open(QIODevice::WriteOnly) && file.resize(qint64(size) * KiB + more));
    // Block ids start at 0, so this count is also the first id behind the end. For 80 MiB and one
    // byte it is 81920 / 1024 + 1 = 81: 81 is accepted and 82 refused.
    const int blocks = size / block + more;
    QVERIFY(!files->UploadFile(file.fileName(), u"f"_s, blocks + 1));
    QCOMPARE(error(), u"0250105-Invalid first block Id."_s);
    QVERIFY(node->tasks().isEmpty());
    QVERIFY(files->UploadFile(file.fileName(), u"f"_s, blocks));
    QCOMPARE(files->BlockSize, block * KiB);
    QCOMPARE(node->tasks().size(), 1);
    QCOMPARE(goodsOf(node->lastTask().task), u"TaskId:6=193 FileName:34=f"_s);
}

// Pins the wire format: goodsOf shows name, type number and value in the order sent, so a renamed,
// retyped or moved field fails here.
void FileTransferTest::writesTheRequest()
{
    QVERIFY(writeFile(path(u"up"_s), "abc"));
    QVERIFY(files->UploadFile(path(u"up"_s), u"f"_s));
    const QList<TestNode::Request> sent = node->tasks();
    QCOMPARE(sent.size(), 3);
    QCOMPARE(goodsOf(sent[0].task), u"TaskId:6=34 FileName:34=f FileSize:6=3"_s);
    QVERIFY(sent[0].head.contains("X_Timeout: 180\r\n"));
    QCOMPARE(sent[1].head,
        "POST / HTTP/1.1\r\nHost: 127.0.0.1:" + QByteArray::number(node->ports.tasks)
            + "\r\nContent-Type: application/parcel_nr\r\nConnection: Keep-Alive\r\nContent-Length: "
            + QByteArray::number(sent[1].body.size()) + "\r\n\r\n");
    // BlockSize in the task is the length of the data in this request, 3 here, not the block size
    // of the transfer.
    QCOMPARE(goodsOf(sent[1].task),
        u"FileName:34=f IsCompressed:11=false TaskId:6=36 BlockSize:6=3 BlockOffset:7=0 BlockData:41=abc"_s);
    node->forget();
    QVERIFY(files->DownloadFile(u"f"_s, path(u"down"_s)));
    QCOMPARE(goodsOf(node->tasks()[0].task), u"TaskId:6=33 FileName:34=f"_s);
    QVERIFY(node->tasks()[0].head.contains("X_Timeout: 45\r\n"));
    QCOMPARE(goodsOf(node->lastTask().task),
        u"FileName:34=f IsCompressed:11=false TaskId:6=35 BlockSize:6=3 BlockOffset:7=0"_s);
}

void FileTransferTest::isTakenUpAgainAfterACut()
{
    const QByteArray content = randomBytes(12 * KiB * KiB + 5);
    QVERIFY(writeFile(path(u"up"_s), content));
    // Lets 20 replies through and then answers 503. The first reply belongs to the announcement of
    // the file, which leaves 19 for blocks 0 to 18, so 19 is the first one missing. That number is
    // certain only because a single thread sends the blocks in order.
    std::atomic<int> left = 20;
    const auto cutAfterSome
        = [&](const QByteArray &reply) { return left-- > 0 ? reply : "HTTP/1.1 503 gone\r\n\r\n"_ba; };

    node->mangleReplies(cutAfterSome);
    files->ThreadCount = 1;
    QVERIFY(!files->UploadFile(path(u"up"_s), u"f"_s));
    QVERIFY(error().startsWith(u"0250106-"));
    const int missing = files->FirstMissingBlock();
    QCOMPARE(missing, 19);
    files->ThreadCount = 6;
    node->mangleReplies({});
    node->forget();
    int first = 0;
    files->OnFileTransferProgress = [&](int all, int ok) {
        // Remembers the first report only. Skipped blocks count as done, so it is 20 when the
        // upload resumes at 19. A QVERIFY that fails in here leaves just the callback, but still
        // fails the test.
        first = first == 0 ? ok : first;
        QVERIFY(ok <= all);
    };
    QVERIFY(files->UploadFile(path(u"up"_s), u"f"_s, missing));
    QCOMPARE(first, missing + 1);
    QCOMPARE(node->file(u"f"_s), content);
    for (const TestNode::Request &request : node->tasks())
        QVERIFY(request.task.integer(u"TaskId") != 36
            || request.task.integer(u"BlockOffset") >= qint64(missing) * files->BlockSize);

    left = 20;
    node->mangleReplies(cutAfterSome);
    QVERIFY(writeFile(path(u"down"_s), "old"));
    // Six threads ask at once here, so the gap has to come from FirstMissingBlock. The file
    // already at the target keeps its old content until a download is complete.
    QVERIFY(!files->DownloadFile(u"f"_s, path(u"down"_s)));
    QVERIFY(error().startsWith(u"0250207-"));
    QCOMPARE(readFile(path(u"down"_s)), "old");
    node->mangleReplies({});
    QVERIFY(files->DownloadFile(u"f"_s, path(u"down"_s), files->FirstMissingBlock()));
    QCOMPARE(readFile(path(u"down"_s)), content);
}

void FileTransferTest::tellsWhatFailed()
{
    int fails = 0;
    files->OnUploadFail = files->OnDownloadFail = [&] { ++fails; };
    QVERIFY(!files->UploadFile(path(u"missing"_s), u"f"_s));
    QCOMPARE(error(), u"0250103-Local file not found."_s);
    QVERIFY(!files->DownloadFile(u"f"_s, path(u"no/such/folder"_s)));
    QCOMPARE(error(), u"0250205-Create local file failed."_s);
    QVERIFY(!files->DownloadFile(u"f"_s, path(u"other"_s), 1));
    QCOMPARE(error(), u"0250204-Invalid first block Id."_s);

    QVERIFY(writeFile(path(u"up"_s), "abc"));
    // Accepts the announcement of an upload, TaskId 34, and fails whatever else is asked. The
    // upload therefore breaks at its first block. Both directions pass on the node's text but put
    // their own code before it, so the 7 is not seen.
    node->answerTasks([](const TParcel &task) {
        if (task.integer(u"TaskId") != 34)
            return TestNode::failure("7", "full");
        return TParcel{ { u"ProcessResult"_s, true } };
    });
    QVERIFY(!files->UploadFile(path(u"up"_s), u"f"_s));
    QCOMPARE(error(), u"0250106-full"_s);
    QVERIFY(!files->DownloadFile(u"f"_s, path(u"down"_s)));
    QCOMPARE(error(), u"0250203-full"_s);
    node->answerTasks([](const TParcel &) { return TParcel(); });
    QVERIFY(!files->UploadFile(path(u"up"_s), u"f"_s));
    QCOMPARE(error(), u"0203405-The response message is invalid."_s);

    files->TargetNodeId = u"Node9"_s;
    QVERIFY(!files->UploadFile(path(u"up"_s), u"f"_s));
    QCOMPARE(error(), u"0250207-Locate target node failed."_s);
    // The target is still the unknown Node9, yet the error changes: the connection is checked
    // before the node is looked up.
    connection->Disconnect();
    QVERIFY(!files->DownloadFile(u"f"_s, path(u"down"_s)));
    QCOMPARE(error(), u"0250202-System not ready to transfer."_s);
    QCOMPARE(fails, 8);
}

void FileTransferTest::refusesHalfBlocks()
{
    // Promises a file of 3 bytes but hands out a block of 2, which must end the download, or the
    // file would be a byte short.
    node->answerTasks([](const TParcel &) {
        return TParcel{ { u"ProcessResult"_s, true }, { u"FileSize"_s, 3 }, { u"BlockData"_s, "ab"_ba } };
    });
    QVERIFY(!files->DownloadFile(u"f"_s, path(u"down"_s)));
    QCOMPARE(error(), u"0250207-The response message is invalid."_s);
}

// The progress callback runs inside the first upload and starts a second one on the same object.
// That one must be refused at once while the first goes on and succeeds.
void FileTransferTest::oneAtATime()
{
    QVERIFY(writeFile(path(u"up"_s), randomBytes(300 * KiB)));
    QString second;
    files->OnFileTransferProgress = [&](int, int) {
        if (second.isEmpty() && !files->UploadFile(path(u"up"_s), u"g"_s))
            second = error();
    };
    QVERIFY(files->UploadFile(path(u"up"_s), u"f"_s));
    QCOMPARE(second, u"0250101-System busy."_s);
}

// Destroys the transfer from the event loop that runs while UploadFile waits. UploadFile must then
// return false promptly and without touching its object again.
void FileTransferTest::endsWithItsWindow()
{
    QVERIFY(writeFile(path(u"up"_s), randomBytes(300 * KiB)));
    node->answerTasks([](const TParcel &task) { return TParcel{ { u"ProcessResult"_s, task.has(u"TaskId") } }; });
    // The shared pointer keeps the lambda copyable and lets it count although its call operator is
    // const.
    node->mangleReplies([calls = std::make_shared<std::atomic<int>>(0)](const QByteArray &reply) {
        return (*calls)++ == 0 ? reply : QByteArray(); // the blocks stay without an answer
    });
    QTimer::singleShot(50, this, [&] { files.reset(); });
    QElapsedTimer timer;
    timer.start();
    QVERIFY(!files->UploadFile(path(u"up"_s), u"f"_s));
    QVERIFY(!files);
    QVERIFY(timer.elapsed() < 10'000); // not the 120 seconds of a block
}

void FileTransferTest::tellsAboutFiles()
{
    TRemoteFiles remote;
    TFileAttribute file;
    QVERIFY(!remote.GetFileInfo(u"a.pdf"_s, file));
    QCOMPARE(remote.LastError(), u"UserConn property is empty."_s);
    remote.UserConn = connection.get();
    QVERIFY(!remote.GetFileInfo(u"a.pdf"_s, file));
    QCOMPARE(remote.LastError(), u"Call remote plugin failed."_s);
    remote.TargetNodeId = u"Node1"_s;

    const QDateTime changed(QDate(2024, 5, 6), QTime(7, 8));
    TParcel output{ { u"FileVersion"_s, u"1.2"_s }, { u"FileSize"_s, qint64(5'000'000'000) },
        { u"FileModifyTime"_s, changed } };
    // The inner lambda copies output when answer is called, so a later change to output takes
    // effect only after another call.
    const auto answer = [&] {
        node->answerTasks([=](const TParcel &) {
            return TParcel{ { u"ProcessResult"_s, true }, { u"OutParcelStream"_s, zipped(output.SaveToStream()) } };
        });
    };
    answer();
    QVERIFY(remote.GetFileInfo(u"a.pdf"_s, file));
    QCOMPARE(file.FileVersion, u"1.2"_s);
    QCOMPARE(file.FileSize, 5'000'000'000);
    QCOMPARE(file.FileModifyTime, changed);
    const TParcel task = node->lastTask().task;
    TParcel input;
    QVERIFY(input.UnzipFromStream(task.GetBinaryGoods(u"InParcelStream")));
    QCOMPARE(goodsOf(input), u"ModuleType:34=Public ModuleName:34=RemoteFiles FunctionId:6=14 FileName:34=a.pdf"_s);
    QVERIFY(goodsOf(task).startsWith(u"TaskId:6=53 PluginId:32=*remotefiles PluginPassword:32="));

    // ProcessResult stays true because the plug-in was reached; its own RemoteResult turns the
    // call into a failure with the text of Error.
    output.set(u"RemoteResult"_s, false);
    output.set(u"Error"_s, u"no such file"_s);
    answer();
    QVERIFY(!remote.GetFileInfo(u"a.pdf"_s, file));
    QCOMPARE(remote.LastError(), u"no such file"_s);
}

QTEST_GUILESS_MAIN(FileTransferTest)
#include "FileTransferTest.moc"
