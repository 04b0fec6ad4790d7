#pragma once

#include "exchange/nodes/BlockTransfer.h"
#include "exchange/nodes/TaskCommit.h"

#include <QPointer>

// Files of a node, up and down. A call returns when the file is there or can't be; meanwhile the windows live.
class TFileTransfer
{
public:
    TFileTransfer();
    ~TFileTransfer();

    QPointer<TUserConnection> UserConnection;
    Text<sameName> TargetNodeId;
    LimitedNumber TaskTimeout = taskTimeout();
    LimitedNumber ThreadCount{ 6, 1, 16, QStringLiteral("Invalid value! (1-16 threads allowed)") };
    Text<sameTrimmedText> AssociatedPluginPassword;
    int BlockSize = 65536; // every transfer chooses its own
    bool CompressBlock = false;

    std::function<void()> OnUploadSuccess;
    std::function<void()> OnUploadFail;
    std::function<void()> OnDownloadSuccess;
    std::function<void()> OnDownloadFail;
    std::function<void(int maxBlocks, int okBlocks)> OnFileTransferProgress;

    // With the first block that is missing, a transfer that was cut is taken up again. What has come of a download
    // waits beside the local file, as name.part.
    bool UploadFile(const QString &localFile, const QString &remoteFile, int firstBlock = 0);
    bool DownloadFile(const QString &remoteFile, const QString &localFile, int firstBlock = 0);
    int FirstMissingBlock() const { return m_firstMissing; } // of the last transfer

    void GetLastError(QString &code, QString &text) { m_fault.take(code, text); }

private:
    using Node = TUserConnection::Place;

    bool fail(const std::function<void()> &tell, const QString &code, const QString &text);
    bool isReady() const;
    bool byProxy() const;
    template <typename Question> auto answerTo(Question question);
    std::optional<Node> locateNode();
    std::optional<TParcel> runTask(int id, const QList<TaskGoods> &goods, int timeout);
    int blocksOf(qint64 size); // chooses their size
    bool moveBlocks(bool upload, const Node &node, const QString &remoteFile, std::unique_ptr<QFile> file, qint64 size,
        int firstBlock);

    LastFault m_fault;
    const std::shared_ptr<TSocketPool> m_pool;
    const std::shared_ptr<bool> m_alive = std::make_shared<bool>(true); // a window may close while it waits for a file
    bool m_busy = false;
    int m_firstMissing = 0;
};
