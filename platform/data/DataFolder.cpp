#include "platform/data/DataFolder.h"

#include <QCoreApplication>
#include <QDir>
#include <QStandardPaths>

using namespace Qt::StringLiterals;

QString dataFolder()
{
    const QString program = QCoreApplication::applicationDirPath(), settings = u"/Software_Set.ini"_s;
    const QString own = QStandardPaths::writableLocation(QStandardPaths::GenericDataLocation) + u"/pharmacy"_s;
    if (!QFile::exists(program + settings)) {
        QDir().mkpath(own);
        return own;
    }
    if (QFileInfo(program).isWritable())
        return program;
    QDir().mkpath(own);
    if (!QFile::exists(own + settings))
        QFile::copy(program + settings, own + settings);
    return own;
}
