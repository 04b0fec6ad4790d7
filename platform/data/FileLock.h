#pragma once

#include <QString>

// Held by one process of this computer until the object or the process ends, however it ends. What the file holds, or
// that it was left behind, means nothing. Where none can be made, nobody is kept out.
class FileLock
{
public:
    explicit FileLock(const QString &path);
    ~FileLock();
    Q_DISABLE_COPY_MOVE(FileLock)

    bool take(); // false while somebody else has it
    void await();

private:
    int m_file;
};
