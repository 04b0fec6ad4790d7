#include "client/shell/BillBackups.h"

#include "client/shell/text/DatasetFile.h"
#include "platform/data/DataFolder.h"
#include "platform/data/Dataset.h"
#include "platform/data/Errors.h"

#include <QDir>
#include <QThreadPool>

using namespace Qt::StringLiterals;

namespace {

QString backupFolder() { return dataFolder() + u"/AutoBackupBill"_s; }

} // namespace

QString billBackupFolder(const QString &day) { return backupFolder() + u'/' + QString(day).remove(u'-'); }

// Bills hold what nobody else may read, as the identity numbers of buyers.
static bool makePrivate(const QString &folder)
{
    return QDir().mkpath(folder)
        && QFile::setPermissions(folder, QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner);
}

void makeBillBackupFolder(const QString &day)
{
    if (!makePrivate(backupFolder()) || !makePrivate(billBackupFolder(day)))
        throw Refused(u"不能创建： "_s + billBackupFolder(day));
}

bool backUpBill(const QString &day, const QString &number, const QString &part, const Dataset &rows)
{
    const QString folder = billBackupFolder(day), name = u"%1_%2_%3.txt"_s.arg(QString(day).remove(u'-'), number, part);
    const QString file = folder + u'/' + name;
    return makePrivate(folder) && SaveDataSetToJsonFile(rows, file)
        && QFile::setPermissions(file, QFile::ReadOwner | QFile::WriteOwner);
}

static QThreadPool &writer()
{
    static QThreadPool oneByOne; // the last one stays
    oneByOne.setMaxThreadCount(1);
    return oneByOne;
}

void backUpAside(const QString &day, const QString &number, const QString &part, const Dataset &rows)
{
    writer().start([=, copy = std::shared_ptr<Dataset>(rows.detached())] { backUpBill(day, number, part, *copy); });
}

void finishBackups() { writer().waitForDone(); }

void removeOldBillBackups(const QDate &today)
{
    const QDir all(backupFolder());
    for (const QString &name : all.entryList(QDir::Dirs | QDir::NoDotAndDotDot)) {
        const QDate day = QDate::fromString(name, u"yyyyMMdd"_s);
        if (day.isValid() && day.daysTo(today) > 60)
            QDir(all.filePath(name)).removeRecursively();
    }
}
