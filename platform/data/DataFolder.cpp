/*
 * Chooses the folder for the user's files and, when it is the one in the home, creates it, closes
 * it to others and brings along the settings found beside the program.
 */
#include "platform/data/DataFolder.h"

#include "platform/data/Files.h"

#include <QCoreApplication>
#include <QDir>
#include <QStandardPaths>

using namespace Qt::StringLiterals;

QString dataFolder()
{
    const QString program = QCoreApplication::applicationDirPath(), settings = u"/Software_Set.ini"_s;
    const QString own = QStandardPaths::writableLocation(QStandardPaths::GenericDataLocation) + u"/pharmacy"_s;
    const bool isBesideProgram = QFile::exists(program + settings);
    if (isBesideProgram && QFileInfo(program).isWritable())
        return program;
    QDir().mkpath(own);
    // Receipts, saved bills and the way to the database concern nobody else on this computer.
    QFile::setPermissions(own, QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner);
    // Copied only while the user has none, so later changes to their own settings stay.
    if (isBesideProgram && !QFile::exists(own + settings))
        saveFile(own + settings, readFile(program + settings).value_or(QByteArray()));
    return own;
}
