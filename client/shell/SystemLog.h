#pragma once

#include <QString>
#include <condition_variable>
#include <mutex>
#include <thread>

// The text log of one run of the client: starts, opened windows, faults, and what the till does. A thread of its own
// brings the lines to the file every 20 seconds, so that a slow disk stops nobody.
class SystemLog
{
public:
    // Makes the folder and the file; throws Refused when that can't be done.
    explicit SystemLog(const QString &folder);
    ~SystemLog(); // writes what is left

    void write(const QString &text);
    void flush();

    // Removes all but the newest files. Throws Refused when one can't be removed.
    void tidy(int kept = 30);

private:
    void run();

    QString m_folder, m_path;
    std::mutex m_lock;
    std::condition_variable m_wakeUp;
    QByteArray m_lines;
    bool m_isEnding = false;
    std::thread m_thread;
};
