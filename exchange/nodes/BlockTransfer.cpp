#include "exchange/nodes/BlockTransfer.h"

#include "exchange/nodes/TaskCommit.h"
#include "exchange/parcel/Errors.h"

using namespace Qt::StringLiterals;

BlockTransfer::BlockTransfer(
    const Plan &plan, std::unique_ptr<QFile> file, std::shared_ptr<TSocketPool> pool, int threads)
    : m_plan(plan)
    , m_pool(std::move(pool))
    , m_file(std::move(file))
    , m_done(plan.blocks)
    , m_next(plan.firstBlock)
    , m_doneCount(plan.firstBlock)
{
    std::fill_n(m_done.begin(), plan.firstBlock, true);
    m_running = qMin(threads, plan.blocks);
    for (int i = m_running; i > 0; --i)
        m_threads.emplace_back([this] {
            work();
            --m_running;
        });
}

void BlockTransfer::stop()
{
    if (isRunning())
        m_failed = true;
    while (isRunning()) {
        m_pool->FreeAndCloseAll();
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    for (std::thread &thread : m_threads)
        thread.join();
    m_threads.clear();
}

int BlockTransfer::doneBlocks() const
{
    const std::lock_guard lock(m_lock);
    return m_doneCount;
}

int BlockTransfer::firstMissing() const
{
    const std::lock_guard lock(m_lock);
    return int(std::find(m_done.begin(), m_done.end(), false) - m_done.begin());
}

QString BlockTransfer::error() const
{
    const std::lock_guard lock(m_lock);
    return m_error;
}

int BlockTransfer::nextBlock()
{
    const std::lock_guard lock(m_lock);
    return m_failed || m_next >= m_plan.blocks ? -1 : m_next++;
}

void BlockTransfer::work()
{
    for (int block = nextBlock(); block >= 0; block = nextBlock()) {
        QString error;
        try {
            move(block);
            const std::lock_guard lock(m_lock);
            m_done[block] = true;
            ++m_doneCount;
            continue;
        } catch (const Failure &failure) {
            error = failure.text;
        } catch (const std::exception &) {
            error = u"Generate request parcel error."_s;
        }
        const std::lock_guard lock(m_lock);
        if (!m_failed)
            m_error = error;
        m_failed = true;
    }
}

void BlockTransfer::move(int block)
{
    const qint64 offset = qint64(block) * m_plan.blockSize;
    const qsizetype size = qMin<qint64>(m_plan.blockSize, m_plan.size - offset);
    TParcel request = m_plan.request;
    request.set(u"BlockSize"_s, int(size));
    request.set(u"BlockOffset"_s, offset);
    if (m_plan.upload)
        request.set(u"BlockData"_s, readBlock(offset, size));

    TParcel reply;
    reply.SetEncryptKey(request.EncryptKey());
    if (!reply.LoadFromStream(exchange(request)) || reply.isEmpty())
        throw Failure{ u"The response message is invalid."_s };
    if (!reply.GetBooleanGoods(u"ProcessResult")) {
        const QString text = secretText(reply, u"ErrorText");
        throw Failure{ text.isEmpty() ? u"Unknown error responsed from target node. "_s : text };
    }
    if (!m_plan.upload)
        writeBlock(offset, size, reply.GetBinaryGoods(u"BlockData"));
}

QByteArray BlockTransfer::readBlock(qint64 offset, qsizetype size)
{
    QByteArray block;
    {
        const std::lock_guard lock(m_fileLock);
        if (m_file->seek(offset))
            block = m_file->read(size);
    }
    if (block.size() != size)
        throw Failure{ u"Read file block from local file failed."_s };
    if (m_plan.compressMode.isEmpty())
        return block;
    const auto packed = CompressStream(m_plan.compressMode, block);
    if (!packed)
        throw Failure{ u"Compress file block failed."_s };
    return *packed;
}

void BlockTransfer::writeBlock(qint64 offset, qsizetype size, const QByteArray &data)
{
    const auto block = m_plan.compressMode.isEmpty() ? data : DecompressStream(m_plan.compressMode, data);
    if (!block)
        throw Failure{ u"File block decompress failed."_s };
    if (block->size() != size) // it would leave a hole
        throw Failure{ u"The response message is invalid."_s };
    const std::lock_guard lock(m_fileLock);
    if (!m_file->seek(offset) || m_file->write(*block) != size)
        throw Failure{ u"Retry to write block to local file failed."_s };
}

QByteArray BlockTransfer::exchange(const TParcel &request)
{
    constexpr int attempts = 3;
    constexpr char proxyMark = 1;
    QByteArray body = request.SaveToStream();
    if (!m_plan.proxyTarget.isEmpty())
        body += proxyMark + m_plan.proxyTarget;
    const QByteArray head = "POST / HTTP/1.1\r\nHost: " + m_plan.ip.toLatin1()
        + (m_plan.port == 80 ? QByteArray() : ':' + QByteArray::number(m_plan.port))
        + "\r\nContent-Type: application/parcel_nr\r\nConnection: Keep-Alive\r\nContent-Length: "
        + QByteArray::number(body.size()) + "\r\n\r\n";
    for (int left = attempts - 1;; --left) {
        try {
            return attempt(head, body);
        } catch (const Failure &) {
            if (left == 0 || m_failed)
                throw;
        }
    }
}

static QString textOf(HttpReply::Fault fault)
{
    switch (fault) {
    case HttpReply::SendFailed:
        return u"Send request body to server fails."_s;
    case HttpReply::Late:
        return u"Timeout on receiving response."_s;
    case HttpReply::Broken:
        return u"Socket error on receiving response."_s;
    case HttpReply::None:
    case HttpReply::NoLength:
        break;
    }
    return {};
}

QByteArray BlockTransfer::attempt(const QByteArray &head, const QByteArray &body)
{
    constexpr qsizetype leastReply = 8;
    const bool direct = m_plan.proxyTarget.isEmpty();
    int socket = m_pool->AllocSocket(m_plan.ip, m_plan.port);
    if (socket < 0)
        throw Failure{ direct ? u"Allocate socket failed."_s : u"Connect proxy node failed."_s };
    const HttpReply reply = httpExchange(socket, head, body, { m_plan.timeout, false });
    if (reply.fault == HttpReply::None && reply.status == 200 && reply.content.size() >= leastReply) {
        m_pool->FreeSocket(socket);
        return reply.content;
    }
    m_pool->FreeAndCloseSocket(socket);
    const QString text = textOf(reply.fault);
    throw Failure{ text.isEmpty() && !direct ? u"Invalid response code or data langth."_s : text };
}
