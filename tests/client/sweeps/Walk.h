#pragma once

#include "client/shell/MainWindow.h"
#include "client/shell/Session.h"
#include "client/shell/SystemLog.h"
#include "platform/data/IniFile.h"
#include "tests/support/TestShop.h"
#include "tests/support/TestUser.h"

#include <QPointer>
#include <QSet>
#include <QTemporaryDir>
#include <QTest>

using namespace Qt::StringLiterals;

// Goes through the whole program, in a shop that has something to show in every window: opens each entry of the menu,
// and from there each dialog, list, preview, export and message that a command leads to. A sweep says what it looks
// for:
//
//     class HiddenPricesSweep : public QObject, Walk
//     {
//         Q_OBJECT
//         void see(QWidget &window) override { if (...) fault(u"what is wrong"_s); }
//     private slots:
//         void window_data() { addWindows(); }
//         void window() { walk(); }
//     };
//
// Each entry of the menu is a row with a shop of its own, so that one alone does the same as among all:
// `HiddenPricesSweep window:Ls_Pos`.
class Walk
{
public:
    // Of the same shop, on another workstation.
    struct OtherClient
    {
        explicit OtherClient(Walk &walk);
        ~OtherClient();
        QWidget *page(); // the window of the row; opens it when it isn't there
        Walk &walk;
        Database database;
        Session session;
        std::unique_ptr<TClientMainFrm> window;
    };

    Walk();
    virtual ~Walk();

    void addWindows(); // PART=2/4: only the second quarter of them
    void walk();

    // At each window, dialog and message, when it has opened, and at each of its pages. See Shown.h. It may type, press
    // and click as a user does; a message gets the answer that the program suggests, unless the sweep has an Answer for
    // it.
    virtual void see(QWidget &window) = 0;
    // Whether it looks at a document once more when a draft or an earlier document has been brought into it.
    virtual bool seesFilled() const { return false; }
    // Whether its commands are given, too. Those of one kind of window only once.
    virtual bool goesOn(QWidget & /*window*/) { return true; }
    virtual void fill(QWidget & /*window*/) { } // before each of its commands
    virtual void gave(int /*questions*/) { } // after it: how often it has waited for the server, without what it opened
    virtual bool again() { return false; } // whether it gives the command once more
    virtual void wrote(const QString & /*file*/) { } // an export
    virtual QString loginName() const { return u"yxm"_s; } // a cashier who is administrator too; lza is only a buyer
    virtual QString original() const { return u"busy"_s; } // the shop that is copied
    virtual void prepareShop(TestShop & /*original*/) { } // once, before the first row
    virtual void prepare() { } // before the window opens
    // Whether its windows are painted all the time, and not only when a sweep asks for it: that takes half of it.
    virtual bool paintsAlways() const { return false; }
    virtual void conclude() { } // when it has been left

    // Goes into the list at the end of the row, unless Exceptions.cpp has a reason for it.
    void fault(const QString &text);
    // Opens the row's window on another client of the same shop, while the first one is still there.
    void openElsewhere(const std::function<void(QWidget &window)> &look);
    // The same on this client, when the one before has closed; null when it doesn't open.
    QWidget *openAgain();
    QString way() const { return m_way.join(u" > "_s); } // 采购订单 > 提取草稿

    static void wake(QWidget &window);
    static bool isMessage(const QWidget &window) { return window.objectName() == u"message"; }

    // Of the row.
    std::unique_ptr<TestShop> shop;
    std::unique_ptr<IniFile> ini;
    std::unique_ptr<Session> session;
    std::unique_ptr<TClientMainFrm> client;
    QTemporaryDir folder; // with the user's files

    QSet<QString> known; // windows whose commands have been given
    bool isLeaving = false; // a window or dialog: questions get the answer that lets her go

private:
    QString preparedShop();
    void open(const QString &function);
    QString titleOf(const QString &function);
    void visit(QWidget *window);
    void look(QWidget *window);
    void giveCommands(QWidget *window);
    void give(QWidget *window, const QString &caption, const std::function<void()> &command);
    void visitNewWindows();
    void takeOffered(QWidget &window);
    void leave(QWidget *window);
    bool leaveByButton(QWidget &window);
    void checkRecalled();
    void answer(QWidget *message);
    int ownQuestions() const { return shop->database().roundTrips() - m_visited; }
    void chooseFile(class QFileDialog &dialog);

    std::map<QString, std::unique_ptr<TestShop>> m_prepared;
    Modules m_modules;
    std::unique_ptr<SystemLog> m_log;
    User m_user;
    QStringList m_way, m_faults;
    QList<QPointer<QWidget>> m_open; // being visited
    QStringList m_files; // chosen for what is being written
    int m_fileCount = 0;
    int m_visited = 0; // questions in windows that a command has opened
};

// Why something that a sweep finds is right as it is. Empty: it isn't.
QString reasonFor(const QString &way, const QString &fault);
