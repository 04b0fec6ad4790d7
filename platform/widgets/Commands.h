#pragma once

#include <QAction>
#include <QList>
#include <functional>

class Dataset;
class QCoreApplication;
class QMenu;
class QPushButton;
class QToolBar;

// One entry of a toolbar or menu, as a definition row describes it. The key in its caption, "(&S)" or "(F6)", is its
// shortcut: Alt+S, F6.
struct Command
{
    QString caption;
    QString name = {}; // what run() is asked for; empty for one that only opens those below it
    std::function<void()> work = {}; // instead of run()
    QKeySequence shortcut = {}; // when the caption has none
    QString parent = {}; // the caption, without key, of the entry that it stands under; that one comes before it
    bool isMain = false; // one of them, in the accent colour
    bool startsGroup = false; // a thin line before it
};

// Alt with a letter is a command. When no window has it, nothing happens; without this the letter would be typed.
void ignoreUnknownCommands(QCoreApplication &application);

// The key in a caption: "(&S)" stands for Alt+S, "(F6)" for itself. Empty when it has none; "(kg)" and "(C)" are units.
QKeySequence keyOf(const QString &caption);

// What works with the current row of a list is grey while there is none, and says why. Buttons or actions.
void needRow(const Dataset &rows, const QString &whyNot, const QList<QObject *> &commands);

// The commands of one window. Toolbar, menus, buttons and shortcuts share each command's one action, so that a missing
// right greys and stops all of them. They go with their window.
class Commands : public QObject
{
public:
    explicit Commands(QWidget *window);

    QAction *add(const Command &command);
    void add(const QList<Command> &commands);
    QAction *action(QStringView name) const; // null when there is none
    std::function<void(const QString &name)> run;

    void setAllowed(QStringView name, bool allowed); // by the user's rights
    void setUsable(QStringView name, bool usable); // just now

    QToolBar *makeToolBar() const; // of those that were added before
    void fill(QMenu *menu) const;
    // Shows the key before the caption, as the strip below the till does.
    QPushButton *makeKeyButton(QStringView name) const;

private:
    struct Entry
    {
        QAction *action;
        QString name;
        bool isOnTop; // not below another one
        bool startsGroup;
        bool isAllowed = true;
        bool isUsable = true;
    };
    Entry *find(QStringView name);
    QMenu *menuOf(const QString &caption);
    void start(QAction *action, const Command &command);

    QWidget *m_window;
    QList<Entry> m_entries;
};
