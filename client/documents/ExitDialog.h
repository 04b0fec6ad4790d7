#pragma once

#include "client/documents/DocumentPrint.h"
#include "platform/widgets/Dialog.h"

// After a save: the stored document can be looked at and printed, as often as wanted, until the user goes on.
class Tdj_exit_frm : public QDialog
{
public:
    enum Choice { NewDocument = 2, Exit = 3 };

    Tdj_exit_frm(QWidget *at, OpenDocument &document, const Grid *lines);

protected:
    void reject() override { } // one of the two must be chosen

private:
    QPushButton *add(const QString &caption, const std::function<void()> &work);
    void leave(Choice choice, const QString &caption);
    void printColdChain();

    OpenDocument &m_document;
    const Grid *m_lines;
};
