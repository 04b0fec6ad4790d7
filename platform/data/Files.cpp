/*
 * Reads and writes whole files and checks folders, telling a failure by the result or by throwing
 * Refused. writeFile() fills a temporary file that takes the old one's place only on commit,
 * saveFile() turns its failure into a message, and overwriteFile() writes in place.
 */
#include "platform/data/Files.h"

#include "platform/data/Errors.h"

#include <QDir>
#include <QSaveFile>

using namespace Qt::StringLiterals;

std::optional<QByteArray> readFile(const QString &name)
{
    QFile file(name);
    // isFile() has to come first: opening a pipe could already wait for its other end.
    if (!QFileInfo(name).isFile() || !file.open(QIODevice::ReadOnly))
        return {};
    const QByteArray content = file.readAll();
    // A read that broke off gives nothing rather than a part.
    return file.error() == QFileDevice::NoError ? std::optional(content) : std::nullopt;
}

bool writeFile(const QString &name, QByteArrayView content, QFileDevice::Permissions permissions, QString *why)
{
    QSaveFile file(name);
    // What a buffer still holds at the end may get lost in silence.
    if (file.open(QIODevice::WriteOnly | QIODevice::Unbuffered) && (!permissions || file.setPermissions(permissions))
        && file.write(content.data(), content.size()) == content.size() && file.commit())
        return true;
    // A short write may leave no error set, so NoError counts as a full disk too.
    const bool isFull = file.error() == QFileDevice::ResourceError || file.error() == QFileDevice::NoError;
    if (why)
        *why = isFull ? u"磁盘已满，请先腾出空间，或换一个位置保存。"_s
                      : u"请检查文件夹和它的权限，或换一个位置保存（%1）。"_s.arg(file.errorString());
    return false;
}

bool overwriteFile(const QString &name, const QByteArray &content)
{
    QFile file(name);
    const QByteArray whole = content + '\n'; // never empty, or its place would be given away
    // ReadWrite doesn't truncate, so the cut comes last: over ten old bytes, "abc" writes four and
    // resize() drops the other six.
    return file.open(QIODevice::ReadWrite | QIODevice::Unbuffered) && file.write(whole) == whole.size()
        && file.resize(whole.size());
}

void saveFile(const QString &name, QByteArrayView content, const QString &failure, QFileDevice::Permissions permissions)
{
    QString why;
    if (!writeFile(name, content, permissions, &why))
        throw Refused(failure + QDir::toNativeSeparators(name) + u'\n' + why);
}

void checkFolder(const QString &path)
{
    const QFileInfo folder(path);
    if (!folder.isDir())
        throw Refused(u"这台电脑上找不到文件夹 %1，请检查路径和网络，或者先建立它"_s.arg(path));
    if (!folder.isWritable())
        throw Refused(u"不能在文件夹 %1 里保存文件，请先更改它的权限"_s.arg(path));
}
