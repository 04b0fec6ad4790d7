#pragma once

#include "exchange/nodes/HttpExchange.h"
#include "exchange/nodes/SocketPool.h"
#include "exchange/parcel/Parcel.h"

#include <QFile>
#include <atomic>
#include <memory>
#include <vector>

// One file on its way between this machine and a node, in blocks that travel side by side.
class BlockTransfer
{
public:
    struct Plan
    {
        bool upload;
        QString ip; // where every block goes
        int port;
        QByteArray proxyTarget; // the node behind that one; empty when there is none
        TParcel request; // what each block's task begins with
        QString compressMode; // empty: blocks travel as they are
        std::chrono::seconds timeout;
        qint64 size;
        int blockSize;
        int blocks;
        int firstBlock; // those before it are done
    };

    BlockTransfer(const Plan &plan, std::unique_ptr<QFile> file, std::shared_ptr<TSocketPool> pool, int threads);
    ~BlockTransfer() { stop(); }

    void stop(); // breaks off what is still under way
    bool isRunning() const { return m_running > 0; }
    int doneBlocks() const;
    int firstMissing() const;
    bool hasFailed() const { return m_failed; }
    QString error() const;

private:
    struct Failure
    {
        QString text;
    };
    void work();
    int nextBlock();
    void move(int block);
    QByteArray readBlock(qint64 offset, qsizetype size);
    void writeBlock(qint64 offset, qsizetype size, const QByteArray &data);
    QByteArray exchange(const TParcel &request);
    QByteArray attempt(const QByteArray &head, const QByteArray &body);

    const Plan m_plan;
    const std::shared_ptr<TSocketPool> m_pool;

    std::mutex m_fileLock;
    std::unique_ptr<QFile> m_file;

    mutable std::mutex m_lock;
    std::vector<bool> m_done;
    int m_next;
    int m_doneCount;
    QString m_error;
    std::atomic<bool> m_failed = false;
    std::atomic<int> m_running = 0;
    std::vector<std::thread> m_threads;
};
