/*
 * Runs Qt's own file dialog to open a file, save one or choose a folder, and hands back the path,
 * or an empty string when the user leaves. One folder, kept while the program runs, is where the
 * dialogs begin unless the caller names another: askFileToOpen and askFileToSave move it on, while
 * askFileIn and askFolder leave it as it is. A file to open is checked after the dialog and
 * refused by throwing; a name to save gets its ending first and is only then compared with what is
 * there.
 */
#include "platform/widgets/FileChoice.h"

#include "platform/data/Errors.h"
#include "platform/widgets/Message.h"

#include <QFileDialog>
#include <QLineEdit>
#include <QListView>
#include <QRegularExpression>
#include <QStandardPaths>

using namespace Qt::StringLiterals;

namespace {

QString &lastFolder()
{
    static QString folder = QStandardPaths::writableLocation(QStandardPaths::DocumentsLocation);
    // Looked at in each call, since a folder that was there before may be gone, as with a stick
    // that has been pulled out.
    if (!QFileInfo::exists(folder)) // or its name would stand there as that of a file
        folder = QDir::homePath();
    return folder;
}

QString remembered(const QString &file)
{
    // An empty name means that the user left; taking its path would lose the folder.
    if (!file.isEmpty())
        lastFolder() = QFileInfo(file).path();
    return file;
}

// Of "EXCEL电子表格 (*.xls *.xlsx)": .xls, .xlsx.
QStringList endingsOf(const QString &filter)
{
    // The last opening bracket counts, so a caption may have brackets of its own before the
    // endings.
    QStringList endings = filter.section(u'(', -1).section(u')', 0, 0).split(u' ', Qt::SkipEmptyParts);
    for (QString &ending : endings)
        ending.remove(u'*');
    return endings;
}

// What is taken from an empty or strange file would be missed much later.
QString readable(const QString &file)
{
    const QFileInfo chosen(file);
    // The first condition that holds gives the message. An empty name passes, since leaving the
    // dialog is no fault.
    const QString fault = file.isEmpty() ? QString()
        : !chosen.exists()               ? u"文件不存在："_s
        : !chosen.isFile()               ? u"这不是普通文件，不能打开："_s
        : !chosen.isReadable()           ? u"没有读取这个文件的权限："_s
        : chosen.size() == 0             ? u"这个文件是空的："_s
                                         : QString();
    if (!fault.isEmpty())
        throw Refused(fault + QDir::toNativeSeparators(file));
    return file;
}

// Those of desktops can also delete, rename and move.
constexpr QFileDialog::Options onlyChooses = QFileDialog::ReadOnly | QFileDialog::DontUseNativeDialog;

// The list marks what begins like the typed name, and would be asked first.
void takeTyped(QFileDialog &dialog)
{
    auto *const list = dialog.findChild<QListView *>(u"listView"_s);
    // Only Qt's own dialog has children with these names, so the options must be set before this
    // runs. textEdited comes from typing alone; textChanged would also come when a click in the
    // list writes the name, and would undo that click.
    QObject::connect(dialog.findChild<QLineEdit *>(u"fileNameEdit"_s), &QLineEdit::textEdited, list,
        [list] { list->clearSelection(); });
}

QString chosenIn(QFileDialog &dialog)
{
    takeTyped(dialog);
    return dialog.exec() == QDialog::Accepted ? dialog.selectedFiles().value(0) : QString();
}

} // namespace

QString askFileToOpen(QWidget *at, const QString &title, const QString &filters)
{
    // Remembered before it is checked: after a refused file, too, the next dialog begins in its
    // folder.
    return readable(remembered(askFileIn(at, title, lastFolder(), filters)));
}

QString askFileIn(QWidget *at, const QString &title, const QString &folder, const QString &filter)
{
    QFileDialog dialog(at, title, folder, filter);
    dialog.setFileMode(QFileDialog::ExistingFile);
    dialog.setOptions(onlyChooses);
    return chosenIn(dialog);
}

QString askFolder(QWidget *at, const QString &title, const QString &first)
{
    QFileDialog dialog(at, title, first.isEmpty() ? lastFolder() : first);
    dialog.setFileMode(QFileDialog::Directory);
    dialog.setOptions(onlyChooses | QFileDialog::ShowDirsOnly);
    return chosenIn(dialog);
}

QString askFileToSave(QWidget *at, const QString &title, const QString &name, const QString &filters, QString *chosen)
{
    QFileDialog dialog(at, title, lastFolder(), filters);
    dialog.setAcceptMode(QFileDialog::AcceptSave);
    dialog.setOptions(onlyChooses | QFileDialog::DontConfirmOverwrite); // it doesn't know the ending that will be added
    takeTyped(dialog);
    if (chosen)
        dialog.selectNameFilter(*chosen);
    // With .xls and .xlsx in the filter, "a" becomes "a.xls", "a.XLSX" stays, and "a.txt" becomes
    // "a.txt.xls".
    const auto complete = [&](const QString &file) {
        const QStringList endings = endingsOf(dialog.selectedNameFilter());
        const auto isTyped = [&](const QString &ending) { return file.endsWith(ending, Qt::CaseInsensitive); };
        return endings.isEmpty() || std::ranges::any_of(endings, isTyped) ? file : file + endings.first();
    };
    static const QRegularExpression refusedBySticks(u"[/\\\\:*?\"<>|]"_s); // and by the shares of other systems
    // A slash would be taken for a folder: "A/B" is offered as "A-B", with its ending.
    dialog.selectFile(complete(QString(name).replace(refusedBySticks, u"-"_s)));
    // A No to replacing opens the same dialog again; leaving it ends the loop with `chosen`
    // untouched.
    while (dialog.exec() == QDialog::Accepted) {
        const QString file = complete(dialog.selectedFiles().value(0));
        if (QFileInfo::exists(file)
            && !ask(at, u"文件已存在，要替换它吗？\n"_s + QDir::toNativeSeparators(file), { .sign = Sign::Warning }))
            continue;
        if (chosen)
            *chosen = dialog.selectedNameFilter();
        return remembered(file);
    }
    return {};
}
