#include "client/shell/KeyFile.h"

#include "platform/data/DataFolder.h"
#include "platform/data/Files.h"

#include <QFile>

using namespace Qt::StringLiterals;

std::optional<RsaKeys> keysIn(const QString &name)
{
    const QList<QByteArray> lines = readFile(dataFolder() + u'/' + name).value_or(QByteArray()).split('\n');
    if (lines.size() < 3)
        return std::nullopt;
    return RsaKeys{ lines.value(0).trimmed(), lines.value(1).trimmed(), lines.value(2).trimmed() };
}

void storeKeys(const QString &name, const RsaKeys &keys)
{
    saveFile(dataFolder() + u'/' + name, keys.modulus + '\n' + keys.publicExponent + '\n' + keys.privateExponent + '\n',
        u"不能保存密钥文件："_s, QFile::ReadOwner | QFile::WriteOwner);
}

RsaKeys keysMadeIn(const QString &name)
{
    if (const auto stored = keysIn(name))
        return *stored;
    const RsaKeys made = newRsaKeys();
    storeKeys(name, made);
    return made;
}
