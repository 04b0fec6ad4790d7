#pragma once

#include "platform/data/Database.h"

class QProcess;

// PostgreSQL in a folder of this user's, for a shop without a server. All clients of the user on this machine share it:
// the first one starts it, the last one to leave stops it, and one that a crash left behind is found and used.
class PrivateServer
{
public:
    // The first start takes seconds; `whileWaiting` is called again and again.
    explicit PrivateServer(const QString &folder = usualFolder(), const std::function<void()> &whileWaiting = {});
    ~PrivateServer();
    PrivateServer(const PrivateServer &) = delete;
    PrivateServer &operator=(const PrivateServer &) = delete;

    // To the shop's database, which is there but may be empty. It starts the server again when that has died.
    Connection connection();

    static QString usualFolder();

private:
    // Held by this process until it is closed or killed.
    class Lock
    {
    public:
        explicit Lock(const QString &path);
        ~Lock();
        void wait(int operation);
        bool tryExclusive();

    private:
        int m_file;
    };

    Connection connectionTo(const QString &database) const;
    void start(); // unless it runs
    void waitForServer();
    qint64 startServer();
    void makeData();
    int serverProcess() const;
    bool isServerAlive() const;
    bool hasLostItsSocket() const;
    void forgetDeadServer();
    void prepare(QProcess &process, const QString &program, const QStringList &arguments) const;

    QString m_folder;
    QString m_data;
    QString m_socketFolder;
    std::function<void()> m_whileWaiting;
    std::unique_ptr<Lock> m_clients;
};
