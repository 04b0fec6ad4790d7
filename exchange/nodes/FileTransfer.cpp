#include "exchange/nodes/FileTransfer.h"

#include "exchange/parcel/Errors.h"
#include "exchange/parcel/Utilities.h"

#include <QFileInfo>
#include <QScopeGuard>
#include <future>

using namespace Qt::StringLiterals;

constexpr qint64 KiB = 1024;
constexpr qint64 MiB = 1024 * KiB;

TFileTransfer::TFileTransfer()
    : m_pool(std::make_shared<TSocketPool>(SocketSettings{ .NoDelay = false }, 120))
{
}

TFileTransfer::~TFileTransfer() { *m_alive = false; }

bool TFileTransfer::fail(const std::function<void()> &tell, const QString &code, const QString &text)
{
    m_fault.set(code, text);
    if (tell)
        tell();
    return false;
}

bool TFileTransfer::isReady() const
{
    return !trimmedName(TargetNodeId()).isEmpty() && UserConnection && UserConnection->Connected;
}

bool TFileTransfer::byProxy() const
{
    return UserConnection->RemotingProxy && !sameName(TargetNodeId(), UserConnection->UserNodeId());
}

// A node may take minutes to say nothing. Meanwhile the windows live, and may close.
template <typename Question> auto TFileTransfer::answerTo(Question question)
{
    const auto alive = m_alive;
    m_busy = true;
    auto answer = std::async(std::launch::async, std::move(question));
    while (answer.wait_for(std::chrono::seconds(0)) != std::future_status::ready)
        SafeDelay(1);
    if (*alive)
        m_busy = false;
    return answer.get();
}

std::optional<TFileTransfer::Node> TFileTransfer::locateNode()
{
    return answerTo(
        [connection = UserConnection.data(), node = byProxy() ? UserConnection->UserNodeId() : TargetNodeId()] {
            return connection->LocateNode(node);
        });
}

std::optional<TParcel> TFileTransfer::runTask(int id, const QList<TaskGoods> &goods, int timeout)
{
    if (!isReady()) {
        m_fault.set(taskCode(id, 3), u"System not ready to commit task."_s);
        return {};
    }
    TParcel parcel;
    UserConnection->PutAuthInfo(parcel, TargetNodeId);
    put(parcel, QList<TaskGoods>{ { u"TaskId"_s, id } } + goods);
    const auto alive = m_alive;
    const CommitResult result = answerTo([connection = UserConnection.data(), node = TargetNodeId(), &parcel, timeout] {
        return CommitTask(*connection, node, parcel, timeout);
    });
    if (!*alive)
        return {};
    if (!result)
        m_fault.set(taskCode(id, 4), u"Communication error on commit task."_s);
    else if (!parcel.LoadFromStream(result.reply) || parcel.isEmpty())
        m_fault.set(taskCode(id, 5), u"The response message is invalid."_s);
    else if (!parcel.GetBooleanGoods(u"ProcessResult"))
        m_fault.set(secretText(parcel, u"ErrorCode"), secretText(parcel, u"ErrorText"));
    else
        return parcel;
    return {};
}

int TFileTransfer::blocksOf(qint64 size)
{
    BlockSize = int(size > 80 * MiB ? MiB
            : size > 30 * MiB       ? 512 * KiB
            : size > 10 * MiB       ? 256 * KiB
            : size > 3 * MiB        ? 128 * KiB
                                    : 64 * KiB);
    return int((size + BlockSize - 1) / BlockSize);
}

bool TFileTransfer::UploadFile(const QString &localFile, const QString &remoteFile, int firstBlock)
{
    if (m_busy)
        return fail(OnUploadFail, u"0250101"_s, u"System busy."_s);
    if (!isReady())
        return fail(OnUploadFail, u"0250102"_s, u"System not ready to transfer."_s);
    if (!QFileInfo(localFile).isFile())
        return fail(OnUploadFail, u"0250103"_s, u"Local file not found."_s);
    const auto alive = m_alive;
    const auto node = locateNode();
    if (!*alive)
        return false;
    if (!node)
        return fail(OnUploadFail, u"0250207"_s, u"Locate target node failed."_s);
    auto file = std::make_unique<QFile>(localFile);
    if (!file->open(QIODevice::ReadOnly | QIODevice::Unbuffered))
        return fail(OnUploadFail, u"0250104"_s, u"Open local file failed."_s);
    const qint64 size = file->size();
    const int blocks = blocksOf(size);
    if (firstBlock < 0 || firstBlock > blocks)
        return fail(OnUploadFail, u"0250105"_s, u"Invalid first block Id."_s);

    if (firstBlock == 0) {
        TaskTimeout = 180;
        const bool isLarge = size > std::numeric_limits<qint32>::max();
        const QVariant told = isLarge ? QVariant(size) : QVariant(int(size));
        if (!runTask(34, { { u"FileName"_s, remoteFile }, { u"FileSize"_s, told } }, TaskTimeout)) {
            if (*alive && OnUploadFail)
                OnUploadFail();
            return false;
        }
    }
    if (size > 0) {
        const bool done = moveBlocks(true, *node, remoteFile, std::move(file), size, firstBlock);
        if (!*alive)
            return false;
        // The node may have got lost: don't wait for it again for long.
        const QString error = m_fault.text();
        runTask(193, { { u"FileName"_s, remoteFile } }, done ? int(TaskTimeout) : 5);
        if (!*alive)
            return false;
        if (!done)
            return fail(OnUploadFail, u"0250106"_s, error);
    }
    m_fault.take();
    if (OnUploadSuccess)
        OnUploadSuccess();
    return true;
}

// As large as it will be, so that blocks can come in any order.
static bool createFile(const QString &name, qint64 size)
{
    QFile file(name);
    if (!file.open(QIODevice::WriteOnly)) {
        QFile::remove(name);
        if (!file.open(QIODevice::WriteOnly))
            return false;
    }
    return file.resize(size);
}

bool TFileTransfer::DownloadFile(const QString &remoteFile, const QString &localFile, int firstBlock)
{
    if (m_busy)
        return fail(OnDownloadFail, u"0250201"_s, u"System busy."_s);
    if (!isReady())
        return fail(OnDownloadFail, u"0250202"_s, u"System not ready to transfer."_s);
    const auto alive = m_alive;
    const auto node = locateNode();
    if (!*alive)
        return false;
    if (!node)
        return fail(OnDownloadFail, u"0250207"_s, u"Locate target node failed."_s);
    TaskTimeout = 45;
    const auto reply = runTask(33, { { u"FileName"_s, remoteFile } }, TaskTimeout);
    if (!*alive)
        return false;
    if (!reply)
        return fail(OnDownloadFail, u"0250203"_s, m_fault.text());
    const qint64 size = reply->integer(u"FileSize");
    const int blocks = blocksOf(size);
    if (firstBlock < 0 || firstBlock > blocks)
        return fail(OnDownloadFail, u"0250204"_s, u"Invalid first block Id."_s);
    const QString arriving = localFile + u".part"_s; // an old file stays until the new one is whole
    if (firstBlock == 0 && !createFile(arriving, size))
        return fail(OnDownloadFail, u"0250205"_s, u"Create local file failed."_s);

    if (size > 0) {
        auto file = std::make_unique<QFile>(arriving);
        if (!file->open(QIODevice::ReadWrite | QIODevice::ExistingOnly | QIODevice::Unbuffered))
            return fail(OnDownloadFail, u"0250206"_s,
                firstBlock == 0 ? u"Create local file failed."_s : u"Open local file failed."_s);
        const bool done = moveBlocks(false, *node, remoteFile, std::move(file), size, firstBlock);
        if (!*alive)
            return false;
        if (!done)
            return fail(OnDownloadFail, u"0250207"_s, m_fault.text());
    }
    if (std::rename(QFile::encodeName(arriving).constData(), QFile::encodeName(localFile).constData()) != 0)
        return fail(OnDownloadFail, u"0250205"_s, u"Create local file failed."_s);
    if (OnDownloadSuccess)
        OnDownloadSuccess();
    return true;
}

bool TFileTransfer::moveBlocks(
    bool upload, const Node &node, const QString &remoteFile, std::unique_ptr<QFile> file, qint64 size, int firstBlock)
{
    TaskTimeout = 120;
    TParcel request;
    UserConnection->PutAuthInfo(request, TargetNodeId);
    put(request,
        { { u"FileName"_s, remoteFile }, { u"IsCompressed"_s, CompressBlock }, { u"TaskId"_s, upload ? 36 : 35 } });
    const int blocks = blocksOf(size);
    BlockTransfer transfer({ .upload = upload,
                               .ip = node.address,
                               .port = node.taskPort,
                               .proxyTarget = byProxy() ? toCodePage(TargetNodeId()) : QByteArray(),
                               .request = request,
                               .compressMode = CompressBlock ? UserConnection->CompressMode() : QString(),
                               .timeout = std::chrono::seconds(TaskTimeout),
                               .size = size,
                               .blockSize = BlockSize,
                               .blocks = blocks,
                               .firstBlock = firstBlock },
        std::move(file), m_pool, ThreadCount);

    const auto alive = m_alive;
    m_busy = true;
    const auto ended = qScopeGuard([&] {
        if (*alive)
            m_busy = false;
    });
    int told = firstBlock;
    const auto tell = [&] {
        while (*alive && OnFileTransferProgress && told < transfer.doneBlocks())
            OnFileTransferProgress(blocks, ++told);
    };
    while (transfer.isRunning() && !transfer.hasFailed()) {
        SafeDelay(1);
        tell();
        if (!*alive)
            return false;
    }
    transfer.stop();
    tell();
    if (!*alive)
        return false;
    m_firstMissing = transfer.firstMissing();
    m_fault.set({}, transfer.error());
    return !transfer.hasFailed();
}
