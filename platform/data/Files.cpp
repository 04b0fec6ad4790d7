#include "platform/data/Files.h"

#include <QFile>
#include <QSaveFile>

std::optional<QByteArray> readFile(const QString &name)
{
    QFile file(name);
    if (!file.open(QIODevice::ReadOnly))
        return {};
    const QByteArray content = file.readAll();
    return file.error() == QFileDevice::NoError ? std::optional(content) : std::nullopt;
}

bool writeFile(const QString &name, QByteArrayView content)
{
    QSaveFile file(name);
    return file.open(QIODevice::WriteOnly) && file.write(content.data(), content.size()) == content.size()
        && file.commit();
}
