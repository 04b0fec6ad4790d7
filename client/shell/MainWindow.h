#pragma once

#include "client/shell/Modules.h"
#include "platform/widgets/CommandCheck.h"

#include <QElapsedTimer>
#include <QWidget>

class QLabel;
class QMenu;
class QSplitter;
class QTabWidget;
class QTreeWidgetItem;
class Session;
class SystemLog;
class Tree;

// The frame of the client: the menu that the user's roles permit, the opened windows as tabs, the status bar.
class TClientMainFrm : public QWidget, public Workplace, public CommandCheck
{
public:
    TClientMainFrm(Session &session, const Modules &modules, SystemLog &log, const QString &title);

    bool open(const QString &function) override;
    void openModule(const QString &name, const QString &caption, const QString &parameter = {}) override;
    bool closeOthers(QWidget *asking) override;
    void startAgain() override;
    void checkCommand(const QWidget *window) const override;

protected:
    void closeEvent(QCloseEvent *event) override;
    bool eventFilter(QObject *object, QEvent *event) override;

private:
    QWidget *makeBand();
    QWidget *makeMenuPanel();
    void showMenuPanel();
    void showEdition();
    void lookForUpdate();
    bool mayLeaveOutdated();
    void noteLines();
    void focusPage();
    QString titleInFront() const;
    QWidget *makeStatusBar();
    void fillMenu();
    QString whyNothingIsAllowed();
    void whenFree(const std::function<void()> &work);
    void showWarnings();
    void giveFocusBack();
    void tellOfNodes();
    bool closeTab(int page);
    void runMenuItem();
    void addEntries(QMenu &menu, const QTreeWidgetItem &group);
    void openFromMenu(const QString &function);

    bool RunModule(const ModuleCall &call, const QString &type, const QString &name);
    void place(QWidget *window, Opens opens, const QString &key);
    bool startProgram(const QString &name);
    bool comesToFront(const QString &key);

    Session &m_session;
    const Modules &m_modules;
    SystemLog &m_log;
    QSplitter *m_splitter;
    QList<int> m_widths; // of menu and windows, while the menu is hidden
    int m_draggedTo = 0; // the menu's width that the user chose
    QWidget *m_menuPanel;
    Tree *m_menu;
    QWidget *m_navigation; // opens the menu while its tree is hidden
    QList<QAction *> m_ofMaker; // in the menu of the band
    std::optional<bool> m_isForDevices; // the edition that is shown
    QLabel *m_outdated; // tells that the program is
    int m_notices = 0; // when that was last looked at
    QTabWidget *m_tabs;
    bool m_isClassic = true; // the menu is shown
    QElapsedTimer m_sinceHand; // on keyboard or mouse, in whatever window
    bool m_isOpening = false;
    bool m_startsAgain = false;
};
