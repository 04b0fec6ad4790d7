/*
 * Holds an flock on a descriptor that stays open as long as the object; closing it frees the lock.
 */
#include "platform/data/FileLock.h"

#include <QFile>
#include <cerrno>
#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

FileLock::FileLock(const QString &path)
    : m_file(open(QFile::encodeName(path).constData(), O_RDWR | O_CREAT | O_CLOEXEC | O_NONBLOCK, 0600))
{
    if (m_file < 0) // on a disk that can only be read
        m_file = open(QFile::encodeName(path).constData(), O_RDONLY | O_CLOEXEC | O_NONBLOCK);
}

FileLock::~FileLock()
{
    if (m_file >= 0)
        close(m_file);
}

// Any failure but EWOULDBLOCK, as with a descriptor of -1, counts as taken.
bool FileLock::take() { return flock(m_file, LOCK_EX | LOCK_NB) == 0 || errno != EWOULDBLOCK; }

void FileLock::await()
{
    while (flock(m_file, LOCK_EX) != 0 && errno == EINTR) { }
}
