#include "client/shell/SystemLog.h"

#include "platform/data/Errors.h"

#include <QDateTime>
#include <QDir>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

SystemLog::SystemLog(const QString &folder)
    : m_folder(folder)
{
    QDir().mkpath(folder);
    const QString name = folder + u'/' + QDateTime::currentDateTime().toString(u"yyMMddHHmmss"_s);
    m_path = name + u".log"_s;
    for (int again = 2; QFile::exists(m_path); ++again) // two starts in one second
        m_path = u"%1-%2.log"_s.arg(name).arg(again);
    if (QFile file(m_path); !file.open(QFile::WriteOnly | QFile::NewOnly, QFile::ReadOwner | QFile::WriteOwner))
        throw Refused(u"创建日志文件失败，请检查文件夹权限后再试！"_s);
    m_thread = std::thread(&SystemLog::run, this);
}

SystemLog::~SystemLog()
{
    {
        const std::lock_guard lock(m_lock);
        m_isEnding = true;
    }
    m_wakeUp.notify_one();
    m_thread.join();
    flush();
}

void SystemLog::write(const QString &text)
{
    const QString line = QDateTime::currentDateTime().toString(u"yyyy-MM-dd HH:mm:ss zzz "_s) + text + u"\r\n"_s;
    const std::lock_guard lock(m_lock);
    m_lines += line.toUtf8();
}

// Lines that can't be written now are kept for the next time.
void SystemLog::flush()
{
    const std::lock_guard lock(m_lock);
    QFile file(m_path);
    if (!m_lines.isEmpty() && file.open(QFile::Append) && file.write(m_lines) == m_lines.size() && file.flush())
        m_lines.clear();
}

void SystemLog::run()
{
    std::unique_lock lock(m_lock);
    while (!m_wakeUp.wait_for(lock, 20s, [this] { return m_isEnding; })) {
        lock.unlock();
        flush();
        lock.lock();
    }
}

void SystemLog::tidy(int kept)
{
    QDir folder(m_folder);
    QStringList files = folder.entryList({ u"*.log"_s }, QDir::Files);
    std::sort(files.begin(), files.end(), std::greater<>());
    QStringList stuck;
    for (const QString &file : files.mid(kept))
        if (!folder.remove(file))
            stuck += file;
    if (!stuck.isEmpty())
        throw Refused(u"清理日志文件时发生异常: "_s + stuck.join(u", "_s));
}
