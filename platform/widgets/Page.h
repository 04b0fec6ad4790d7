#pragma once

#include "platform/widgets/Commands.h"
#include "platform/widgets/FieldForm.h"

class QVBoxLayout;

// The frame of a window in a tab, as Dialog is that of a dialog: commands, fields, the work itself.
class Page : public QWidget
{
public:
    explicit Page(QWidget *parent = nullptr);

    Commands &commands() { return m_commands; }
    void setCommands(const QList<Command> &commands); // with their toolbar
    FieldGroup &addFields(const QList<FieldSpec> &fields); // above the work
    void setContent(QWidget *content); // gets all the room that is left
    void leave(); // closes the whole window, also from a page inside it

private:
    Commands m_commands;
    QVBoxLayout *m_rows;
};

// For a closeEvent: stores what is open. What can't be stored, the user may lose if she says so.
bool mayClose(QWidget *window, const std::function<void()> &store);

// Shows a window that otherwise stands in a tab over another one, until the user leaves it.
void showOver(QWidget *at, QWidget *window);
