#include "client/files/HeadOffice.h"

#include "client/files/FileStore.h"
#include "client/shell/Session.h"
#include "exchange/nodes/FileTransfer.h"
#include "exchange/nodes/MiddlewareSettings.h"
#include "exchange/nodes/RemoteFiles.h"
#include "platform/data/DataFolder.h"
#include "platform/data/Dataset.h"
#include "platform/data/Files.h"
#include "platform/widgets/Progress.h"

#include <QDir>
#include <QFileInfo>
#include <QRegularExpression>
#include <QUuid>

using namespace Qt::StringLiterals;

namespace {

const QString library = u"S_InfoFileLibrary"_s, key = u"RowGuid"_s;

// A row names a file that was once stored for it, and nothing else on that server.
QString nameIn(const QString &place)
{
    static const QRegularExpression stored(u"(?:^|[/\\\\])([0-9A-Fa-f-]{32,36}\\.\\w+)$"_s);
    const QString name = stored.match(place).captured(1);
    if (name.isEmpty())
        throw Refused(u"文件不存在!"_s);
    return name;
}

// Files never change once they are stored, so one that was fetched stays good.
QString cached(const QString &place) { return dataFolder() + u"/LMPicture/"_s + nameIn(place); }

void aim(TFileTransfer &files, ClientMiddleware &nodes, Progress &progress)
{
    files.UserConnection = &nodes.UserConn;
    files.TargetNodeId = nodes.UserConn.RootNodeId();
    files.OnFileTransferProgress = [&progress](int all, int done) { progress.step(done, all); };
}

} // namespace

bool HeadOffice::isUsed(const Session &session)
{
    return session.middleware() && !session.middleware()->RootNodeDataBaseID.isEmpty();
}

HeadOffice::HeadOffice(QWidget *at, Session &session)
    : m_at(at)
    , m_nodes(*session.middleware())
    , m_database(at, session, NodeDatabase::HeadOffice)
{
}

void HeadOffice::list(Dataset &rows, const QString &object)
{
    const ParcelTable found
        = m_database.table(u"select RowGuid, ObjectID, ObjectName, CertificateName, InfoFileName, LastModifyDateTime "
                           "from S_InfoFileLibrary where ObjectID = :id order by LastModifyDateTime desc"_s,
            { { u"id"_s, object } }, u"总店查找失败！错误信息："_s);
    const Rows folder = m_database.read(u"select ChildItemInputValue from S_ConfigList "
                                        "where RootItemName = '连锁控制' and ChildItemName = '总店资料存储路径'"_s,
        {}, u"读取服务器存储文件路径失败！错误信息："_s);
    m_folder = folder.isEmpty() ? u"E:\\picture"_s : folder.first().text(u"ChildItemInputValue");
    for (const ParcelTable::Row row : found) {
        rows.append();
        for (const ParcelTable::Column &column : found.columns())
            rows.set(column.name, row.value(column.name));
        rows.post();
    }
    rows.first();
    m_rows = ClientDataset(found);

    rows.beforePost = [this, &rows] {
        commit([&](ClientDataset &changed) {
            const int row = rowOf(changed, rows);
            QVariantList values;
            for (const ParcelTable::Column &column : changed.columns())
                values += rows.value(column.name);
            if (row < 0)
                return changed.append(values);
            for (int i = 0; i < values.size(); ++i)
                changed.set(row, changed.columns().at(i).name, values.at(i));
        });
    };
    rows.beforeRemove
        = [this, &rows] { commit([&](ClientDataset &changed) { changed.remove(rowOf(changed, rows)); }); };
}

int HeadOffice::rowOf(const ClientDataset &rows, const Dataset &current) const
{
    int row = rows.count() - 1;
    while (row >= 0 && rows.value(row, key).toString() != current.text(key))
        --row;
    return row;
}

void HeadOffice::commit(const std::function<void(ClientDataset &)> &change)
{
    const auto changed = std::make_shared<ClientDataset>(m_rows);
    change(*changed);
    m_database.ask([changed](TRemoteUniDac &database) { return database.CommitCdsDelta(library, key, *changed); },
        u"提交Delta失败！错误信息："_s);
    changed->MergeChangeLog();
    m_rows = *changed;
}

QStringList HeadOffice::fieldValues(const QString &field)
{
    QStringList values;
    for (const Rows rows
         = m_database.read(u"select FieldDictValue from S_Info_FieldDictList where FieldName = :field order by RowID"_s,
             { { u"field"_s, field } }, u"总店查找失败！错误信息："_s);
         const Rows::Row row : rows)
        values += row.text(u"FieldDictValue");
    return values;
}

QString HeadOffice::store(const QString &path)
{
    const QString name = QUuid::createUuid().toString(QUuid::WithoutBraces) + u'.' + kindOfFile(path);
    const QString place = m_folder + (m_folder.contains(u'/') ? u'/' : u'\\') + name;
    Progress progress(m_at, u"正在上传文件，请稍后......"_s);
    TFileTransfer files;
    aim(files, m_nodes, progress);
    if (!files.UploadFile(path, place))
        throw Refused(u"文件上传失败,请重新上传!"_s);
    if (const auto content = readFile(path); content && QDir().mkpath(QFileInfo(cached(place)).path()))
        writeFile(cached(place), *content); // as if it had been fetched
    return place;
}

bool HeadOffice::isAtHand(const QString &place) const { return QFile::exists(cached(place)); }

QByteArray HeadOffice::stored(const QString &place)
{
    const QString path = cached(place);
    if (QFile::exists(path))
        return readFile(path).value_or(QByteArray());
    if (place != nameIn(place))
        return download(place, path);
    const auto content = std::make_shared<QByteArray>(); // from the time before it had nodes
    m_database.ask(
        [=, named = u"FileName = '%1'"_s.arg(place)](TRemoteUniDac &database) {
            return database.BlobFieldToStream(u"S_StoredFile"_s, u"FileData"_s, *content, named);
        },
        u"文件下载失败,请重新下载!"_s);
    if (content->isEmpty())
        throw Refused(u"文件下载失败,请重新下载!"_s);
    if (QDir().mkpath(QFileInfo(path).path()))
        writeFile(path, *content);
    return *content;
}

QByteArray HeadOffice::download(const QString &place, const QString &path)
{
    TRemoteFiles server;
    server.UserConn = &m_nodes.UserConn;
    server.TargetNodeId = m_nodes.UserConn.RootNodeId();
    TFileAttribute file;
    if (!server.GetFileInfo(place, file))
        throw Refused(u"获取总店服务器文件大小失败!"_s);
    Progress progress(m_at, u"正在下载文件，请稍后......"_s);
    TFileTransfer files;
    aim(files, m_nodes, progress);
    if (!QDir().mkpath(QFileInfo(path).path()) || !files.DownloadFile(place, path))
        throw Refused(u"文件下载失败,请重新下载!"_s);
    return readFile(path).value_or(QByteArray());
}
