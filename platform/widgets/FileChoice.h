#pragma once

#include <QString>

class QWidget;

// Each asks for a file, and begins in the folder that was chosen last, at first that of the user's documents. Empty
// when the user leaves. Filters are "网页 (*.htm)", several of them with ";;" between. None of them deletes or renames
// anything: the shop's own files stand a few folders away.
QString askFileToOpen(QWidget *at, const QString &title, const QString &filters);
// The name comes back with an ending of its filter, the first one unless another was typed, and a file that is there
// already is replaced only when the user agrees. `chosen` is the filter that is offered first, and then the one taken.
QString askFileToSave(
    QWidget *at, const QString &title, const QString &name, const QString &filters, QString *chosen = nullptr);
// One of the files in `folder`, which the program keeps for itself.
QString askFileIn(QWidget *at, const QString &title, const QString &folder, const QString &filter);
QString askFolder(QWidget *at, const QString &title, const QString &first);
