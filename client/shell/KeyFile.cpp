#include "client/shell/KeyFile.h"

#include "platform/data/DataFolder.h"
#include "platform/data/Errors.h"

#include <QFile>
#include <QSaveFile>

using namespace Qt::StringLiterals;

std::optional<RsaKeys> keysIn(const QString &name)
{
    QFile file(dataFolder() + u'/' + name);
    if (!file.open(QFile::ReadOnly))
        return std::nullopt;
    const QList<QByteArray> lines = file.readAll().split('\n');
    return RsaKeys{ lines.value(0).trimmed(), lines.value(1).trimmed(), lines.value(2).trimmed() };
}

void storeKeys(const QString &name, const RsaKeys &keys)
{
    QSaveFile file(dataFolder() + u'/' + name);
    if (!file.open(QFile::WriteOnly) || !file.setPermissions(QFile::ReadOwner | QFile::WriteOwner)
        || file.write(keys.modulus + '\n' + keys.publicExponent + '\n' + keys.privateExponent + '\n') < 0
        || !file.commit())
        throw Refused(u"不能保存密钥文件，请检查文件夹权限："_s + file.fileName());
}

RsaKeys keysMadeIn(const QString &name)
{
    if (const auto stored = keysIn(name))
        return *stored;
    const RsaKeys made = newRsaKeys();
    storeKeys(name, made);
    return made;
}
