#include "platform/widgets/FileChoice.h"

#include <QFileDialog>
#include <QStandardPaths>

namespace {

QString &lastFolder()
{
    static QString folder = QStandardPaths::writableLocation(QStandardPaths::DocumentsLocation);
    if (!QFileInfo::exists(folder)) // or its name would stand there as that of a file
        folder = QDir::homePath();
    return folder;
}

QString remembered(const QString &file)
{
    if (!file.isEmpty())
        lastFolder() = QFileInfo(file).path();
    return file;
}

} // namespace

QString askFileToOpen(QWidget *at, const QString &title, const QString &filters)
{
    return remembered(QFileDialog::getOpenFileName(at, title, lastFolder(), filters));
}

QString askFileToSave(QWidget *at, const QString &title, const QString &name, const QString &filters, QString *chosen)
{
    return remembered(QFileDialog::getSaveFileName(at, title, QDir(lastFolder()).filePath(name), filters, chosen));
}
