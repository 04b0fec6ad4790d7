#pragma once

#include "client/shell/DatabaseBackup.h"
#include "platform/widgets/Dialog.h"

class QLineEdit;
class QPushButton;
class Session;

class TVZDataBackupForm : public Dialog
{
public:
    explicit TVZDataBackupForm(Session &session, QWidget *at = nullptr);

private:
    void checkFolder() const;
    void start();

    Session &m_session;
    QLineEdit *m_folder;
    QPushButton *m_choose, *m_start;
};
