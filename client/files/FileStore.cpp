#include "client/files/FileStore.h"

#include "client/shell/Session.h"
#include "platform/data/Files.h"
#include "platform/reports/Picture.h"

#include <QDesktopServices>
#include <QDir>
#include <QFileInfo>
#include <QRegularExpression>
#include <QTemporaryDir>
#include <QUrl>
#include <QUuid>

using namespace Qt::StringLiterals;

namespace {

constexpr qint64 most = 20 * 1024 * 1024;

QString kindOf(const QString &path)
{
    static const QStringList kinds
        = u"jpg jpeg png bmp gif tif tiff webp pdf ofd txt doc docx xls xlsx wps et"_s.split(u' ');
    const QString kind = QFileInfo(path).suffix().toLower();
    if (!kinds.contains(kind))
        throw Refused(u"只能保存或打开图片和文档(%1)"_s.arg(kinds.join(u' ')));
    return kind;
}

QString nameIn(const QString &place)
{
    static const QRegularExpression separators(u"[/\\\\]"_s);
    return place.section(separators, -1);
}

// Empty when there is none. E:\picture and \\server\share, from older programs, are none.
QString sharedFolder(const Session &session)
{
    const QString folder = session.setting(u"服务器图片管理"_s, u"图片存储路径"_s).trimmed();
    return QDir::isAbsolutePath(folder) ? QDir::cleanPath(folder + u"/file"_s) : QString();
}

// Where a file may lie: in the folder that its row names, or in today's. No row leads elsewhere.
QStringList pathsOf(const Session &session, const QString &place)
{
    QStringList paths;
    if (QDir::isAbsolutePath(place) && QDir::cleanPath(place) == place && place.section(u'/', -2, -2) == u"file")
        paths += place;
    if (const QString shared = sharedFolder(session); !shared.isEmpty())
        paths += shared + u'/' + nameIn(place);
    return paths;
}

QByteArray read(const QString &path)
{
    const std::optional<QByteArray> content = readFile(path);
    if (!content)
        throw Refused((QFile::exists(path) ? u"不能读取文件!"_s : u"文件不存在!"_s) + path);
    return *content;
}

void write(const QString &path, const QByteArray &content)
{
    QDir().mkpath(QFileInfo(path).path());
    saveFile(path, content, u"本地保存失败！Error="_s);
}

} // namespace

QString kindOfFile(const QString &path)
{
    const QString kind = kindOf(path);
    if (QFileInfo(path).size() > most)
        throw Refused(u"文件不能超过 20 MB"_s);
    if (isBrokenPicture(read(path), kind)) // who comes to inspect the shop would be the first to see it
        throw Refused(u"这张图片已损坏，不能打开，请重新拍照、扫描或复制："_s + path);
    return kind;
}

QString storeFile(Session &session, const QString &path)
{
    const QString name = QUuid::createUuid().toString(QUuid::WithoutBraces) + u'.' + kindOfFile(path);
    const QByteArray content = read(path);
    if (const QString shared = sharedFolder(session); !shared.isEmpty()) {
        checkFolder(QFileInfo(shared).path());
        write(shared + u'/' + name, content);
        return shared + u'/' + name;
    }
    session.database().run(u"insert into S_StoredFile (FileName, FileData) values (:name, :content)"_s,
        { { u"name"_s, name }, { u"content"_s, content } });
    return name;
}

QByteArray storedFile(Session &session, const QString &place)
{
    kindOf(place);
    const QStringList paths = pathsOf(session, place);
    for (const QString &path : paths)
        if (QFile::exists(path))
            return read(path);
    const Rows rows = session.database().run(
        u"select FileData from S_StoredFile where FileName = :name"_s, { { u"name"_s, nameIn(place) } });
    if (rows.isEmpty())
        throw Refused(u"文件不存在!"_s + paths.value(0));
    return rows.first().value(u"FileData").toByteArray();
}

void removeFile(Session &session, const QString &place)
{
    const Values file{ { u"name"_s, nameIn(place) } };
    const Rows named = session.database().run(uR"(
        select from S_PictureLibrary_File where right(PictureName, length(:name)) = :name
        union all
        select from S_InfoFileLibrary where right(InfoFileName, length(:name)) = :name)"_s,
        file);
    if (!named.isEmpty() || file.value(u"name").toString().isEmpty())
        return;
    for (const QString &path : pathsOf(session, place))
        QFile::remove(path);
    session.database().run(u"delete from S_StoredFile where FileName = :name"_s, file);
}

void openFile(const QByteArray &content, const QString &place, const QString &name)
{
    const QString kind = kindOf(place);
    static const QRegularExpression unsafe(u"[^\\w.-]+"_s, QRegularExpression::UseUnicodePropertiesOption);
    const QString clean = QString(name).replace(unsafe, u"_"_s).left(60);
    static const QTemporaryDir copies; // for this user only, and gone with the client
    const QString path = copies.filePath(u"%1-%2.%3"_s.arg(clean, nameIn(place).section(u'.', 0, 0), kind));
    write(path, content);
    if (!QDesktopServices::openUrl(QUrl::fromLocalFile(path)))
        throw Refused(u"这台电脑没有能打开%1文件的程序，请用“下载”保存。"_s.arg(kind));
}
