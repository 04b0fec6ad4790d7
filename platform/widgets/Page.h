#pragma once

#include "platform/widgets/Commands.h"
#include "platform/widgets/FieldForm.h"

class QHBoxLayout;
class QVBoxLayout;

// The frame of a window in a tab, as Dialog is that of a dialog, or of a part of it: commands on top, then what is
// added, each below the one before. One part gets all the height that is left.
class Page : public QWidget
{
public:
    explicit Page(QWidget *parent = nullptr);

    Commands &commands() { return m_commands; }
    void setCommands(const QList<Command> &commands); // with their toolbar

    FieldGroup &addFields(const QList<FieldSpec> &fields); // filters
    QHBoxLayout &addStrip(); // for a finder, buttons, a note
    void add(QWidget *part);
    void setContent(QWidget *content); // the one that grows

    void leave(); // closes the whole window, also from a page inside it
    // Stores what is still being typed before the window goes; what can't be stored, the user is asked about.
    std::function<void()> onClose;

    // For what only a command stores: closing asks when something was typed into these fields and isn't stored.
    void keepTyped(const FieldGroup &fields);
    void keepTyped(const std::function<bool()> &hasChanges);
    bool hasChanges() const;

    bool hasClosed() const { return m_hasClosed; } // what was still typed there has been given up

protected:
    bool event(QEvent *event) override;
    void closeEvent(QCloseEvent *event) override;

private:
    Commands m_commands;
    QVBoxLayout *m_rows;
    QList<std::function<bool()>> m_kept;
    bool m_hasClosed = false;
};

// For a closeEvent: stores what is open. What can't be stored, the user may lose if she says so.
bool mayClose(QWidget *window, const std::function<void()> &store);

// The question before something typed is lost.
bool mayLoseTyped(QWidget *window);

// Shows a window that otherwise stands in a tab over another one, until the user leaves it. It may ask, and stay.
void showOver(QWidget *at, QWidget *window);
