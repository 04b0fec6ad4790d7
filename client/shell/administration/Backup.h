#pragma once

#include "platform/data/Database.h"
#include "platform/widgets/Dialog.h"

class QLineEdit;
class Session;

// Writes the whole database into a new file of this folder, to be read back with pg_restore, and returns its path. A
// failed backup leaves no file and throws with the reason. So does an exception from `whileWaiting`.
QString backUp(const Connection &connection, const QString &folder, const std::function<void()> &whileWaiting = {});

class TVZDataBackupForm : public Dialog
{
public:
    explicit TVZDataBackupForm(Session &session, QWidget *at = nullptr);

private:
    void start();

    Session &m_session;
    QLineEdit *m_folder;
};
