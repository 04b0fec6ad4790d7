/*
 * Opens the client's windows on a test database and drives them with key events, as somebody at
 * the keyboard would. One test sets up a new shop from an empty database, one closes windows with
 * unsaved text, and one presses shortcuts to find clashes. The last two take their windows from
 * S_FunctionModuleList by way of Modules and share one shop, settings file and session. That
 * session needs the user that initTestCase gives it before the other slots run.
 */
#include "client/Windows.h"
#include "client/NewShop.h"
#include "client/shell/Login.h"
#include "client/shell/Modules.h"
#include "client/shell/Session.h"
#include "client/shell/ShopCheck.h"
#include "platform/data/DatabaseInstaller.h"
#include "platform/data/IniFile.h"
#include "platform/widgets/Field.h"
#include "platform/widgets/Look.h"
#include "tests/support/TestShop.h"
#include "tests/support/TestUser.h"

#include <QAction>
#include <QApplication>
#include <QDialog>
#include <QKeyEvent>
#include <QLineEdit>
#include <QTabWidget>
#include <QTemporaryDir>
#include <QTest>

using namespace Qt::StringLiterals;

namespace {

// Sees which keys a window has given twice. Qt then starts neither of the two. Nothing that is pressed does anything.
class KeysGivenTwice : public QObject
{
public:
    QStringList pressAll(QWidget &window)
    {
        // Each call starts afresh, so a caller that goes through several pages has to add up the
        // results itself.
        found.clear();
        // The filter sits on the application, since shortcut events go to widgets inside the
        // window. It is taken off again at once, because the tests need working keys elsewhere.
        qApp->installEventFilter(this);
        for (int key = Qt::Key_A; key <= Qt::Key_Z; ++key)
            for (const Qt::KeyboardModifiers with : { Qt::AltModifier, Qt::ControlModifier })
                QTest::keyClick(window.windowHandle(), Qt::Key(key), with);
        for (int key = Qt::Key_F1; key <= Qt::Key_F12; ++key)
            QTest::keyClick(window.windowHandle(), Qt::Key(key));
        qApp->removeEventFilter(this);
        return found;
    }

protected:
    bool eventFilter(QObject *, QEvent *event) override
    {
        // Returning true swallows the event, so no command runs and no letter lands in a field.
        // ShortcutOverride still passes, which lets a focused widget claim a key before shortcuts
        // are tried.
        if (event->type() == QEvent::Shortcut) {
            const auto *const shortcut = static_cast<QShortcutEvent *>(event);
            if (shortcut->isAmbiguous())
                found += shortcut->key().toString();
            return true;
        }
        return event->type() == QEvent::KeyPress || event->type() == QEvent::KeyRelease;
    }

private:
    QStringList found;
};

bool finds(const QWidget *field)
{
    static const QStringList finders{ u"jwh"_s, u"wjy"_s, u"edt_TraceCode"_s, u"code"_s, u"goods"_s, u"slip"_s,
        u"team"_s, u"CardCode"_s, u"dzjgm"_s, u"xgshl"_s };
    // The search starts at the parent and stops below the window. A property set on the window
    // itself therefore doesn't count, and on a form its mere presence counts, whatever its value.
    const QWidget *form = field->parentWidget();
    while (form && !form->isWindow() && !form->property("acceptsScans").isValid()) // as filters do
        form = form->parentWidget();
    return finders.contains(field->objectName()) || (form && !form->isWindow());
}

// The last text that somebody types into a window, not to find something.
Field *lastTyped(const QWidget &window)
{
    // Last means last in the order of findChildren, not in tab order. The window must already be
    // shown, since hidden fields don't count. The result is null if there is nothing to type into.
    Field *last = nullptr;
    for (QWidget *const each : window.findChildren<QWidget *>()) {
        Field *const field = Field::of(each);
        const bool isText = dynamic_cast<TextField *>(field) || dynamic_cast<MemoField *>(field);
        if (isText && !dynamic_cast<DropField *>(field) && !field->isReadOnly() && each->isVisible() && !finds(each))
            last = field;
    }
    return last;
}

} // namespace

class WindowsTest : public QObject
{
    Q_OBJECT

private:
    // The order of these members matters: ini takes its path from folder, and session uses both
    // shop and ini.
    QTemporaryDir folder;
    TestShop shop;
    IniFile ini{ folder.filePath(u"Software_Set.ini"_s) };
    Session session{ shop.database(), ini };

private slots:
    void initTestCase()
    {
        applyLook(*qApp);
        // Qt takes its data directory from this variable on Linux, so files kept there go into the
        // temporary folder and not into the home of whoever runs the test.
        qputenv("XDG_DATA_HOME", folder.path().toUtf8());
        User user;
        user.id = u"admin"_s;
        user.name = u"王丽华"_s;
        user.level = u"总部"_s;
        user.isAdministrator = true;
        session.setUser(user);
    }

    // All that stays of the example is what a shop can't do without.
    void aShopOfOnesOwn()
    {
        TestShop empty(u"template0"_s);
        Database &database = empty.database();
        NewShop dialog(ini);
        dialog.show();
        QVERIFY(QTest::qWaitForWindowActive(&dialog));
        type(u"松汀大药房"_s);
        press(u"Return"_s);
        type(u"std"_s);
        press(u"Return"_s);
        QVERIFY(dialog.isVisible()); // what follows is for good
        press(u"Return"_s);
        QVERIFY(!dialog.isVisible());
        DatabaseInstaller installer(database, QDir(u":/database"_s));
        QVERIFY(installer.isNew());
        // This must be set before bringUpToDate. The dialog is closed by now but still holds what
        // was typed, and name puts it into the new database.
        installer.completeNew = [&] { dialog.name(database); };
        installer.bringUpToDate();

        Session own(database, ini);
        QCOMPARE(checkShop(own), QStringList());
        // The code was typed as "std" and comes back as "STD"; joined with the name this gives
        // "STD松汀大药房".
        QCOMPARE(own.branch().id + own.branch().name, u"STD松汀大药房"_s);
        QVERIFY(lacksAdministratorPassword(database));
        // Five answers in one string: no rows in spkfk and ywmxk, one in S_Info_ZhiYuan, three in
        // huoweizl for STD, and 现金 first in zhbuzl. concat_ws leaves out nulls, so without a
        // zhbuzl row the text would end after the 3 and the comparison would fail.
        QCOMPARE(database
                     .run(u"select concat_ws(' ', (select count(*) from spkfk), (select count(*) from ywmxk), "
                          "(select count(*) from S_Info_ZhiYuan), (select count(*) from huoweizl where fdbs = 'STD'), "
                          "(select jsfsmch from zhbuzl where fdbs = 'STD' order by RowID limit 1))"_s)
                     .first()
                     .value(0)
                     .toString(),
            u"0 0 1 3 现金"_s);
    }

    void typedTextIsNotLost_data()
    {
        QTest::addColumn<QString>("function");
        // The pattern has no end anchor, so a name such as dj_design_frm12 is left out along with
        // dj_design_frm1.
        for (const Rows::Row function :
            shop.database().run(u"select gnbh from S_FunctionModuleList where RunModuleType = 'FRM' "
                                "and gnbh not in ('Ls_Pos', 'Ls_pos_huajia813', 'FrmClinicDiagnose') "
                                "and gnbh !~ 'dj_design_frm[1348]' order by gnbh"_s)) // documents are all alike
            QTest::newRow(qPrintable(function.text(u"gnbh"))) << function.text(u"gnbh");
    }

    // Closing asks, once, also about what is still being typed; and about nothing else.
    void typedTextIsNotLost()
    {
        QFETCH(const QString, function);
        Modules modules;
        registerWindows(modules);
        const Rows found = shop.database().run(
            u"select * from S_FunctionModuleList where gnbh = :function"_s, { { u"function"_s, function } });
        const auto *const module = modules.find(found.first().text(u"RunModuleName"));
        if (!module || function.startsWith(u"FrmGSP_DocDetailRecord"))
            return;
        const auto open = [&] {
            std::unique_ptr<QWidget> window(module->make(
                session, { .function = function, .caption = function, .parameter = found.first().text(u"RunPara") }));
            window->show();
            // QVERIFY returns without a value, which a lambda that returns a window can't do, so
            // it gets one of its own. If it fails, the failure is recorded but the window is still
            // returned.
            [&] { QVERIFY(QTest::qWaitForWindowActive(window.get())); }();
            return window;
        };
        std::unique_ptr<QWidget> window;
        try {
            window = open();
        } catch (const Refused &) { // some have nothing to show yet
            return;
        }
        if (!lastTyped(*window))
            return;
        // Nothing has been typed yet, so the window has to close without an Answer standing ready.
        QVERIFY(window->close());
        // Assigning alone would make the second window while the first still exists.
        window.reset(); // it has its lines for itself
        window = open();
        // The field has to be looked up again, as the earlier one went with its window.
        Field *const field = lastTyped(*window);
        QVERIFY(field);
        // The focus stays in the field after typing, so closing meets text that the field hasn't
        // yet been left with.
        field->widget()->setFocus();
        type(u"7"_s);
        {
            // The block ends this Answer before the next one is made: N must keep the window open,
            // then Y must let the same window close.
            const Answer stays(u"没有保存"_s, u"N"_s);
            QVERIFY(!window->close());
        }
        const Answer goes(u"没有保存"_s, u"Y"_s);
        QVERIFY(window->close());
    }

    // Also those of commands that can't be used at once. And whoever opens a window can type into it.
    void noKeyTwiceInOneWindow()
    {
        Modules modules;
        registerWindows(modules);
        KeysGivenTwice keys;
        QStringList complaints;
        const Answer noPaperYet(u"此记录还没有文档"_s);
        int opened = 0;
        for (const Rows::Row function : shop.database().run(u"select * from S_FunctionModuleList order by gnbh"_s)) {
            const auto *const module = modules.find(function.text(u"RunModuleName"));
            if (!module)
                continue;
            std::unique_ptr<QWidget> window;
            try {
                window.reset(module->make(session,
                    { .function = function.text(u"gnbh"),
                        .caption = function.text(u"gnmch"),
                        .parameter = function.text(u"RunPara") }));
            } catch (const Refused &) { // some have nothing to show yet
                continue;
            }
            if (!qobject_cast<QDialog *>(window.get()))
                window->resize(1170, 603);
            window->show();
            QVERIFY(QTest::qWaitForWindowActive(window.get()));
            QTest::qWait(10); // for what it says at once
            picture(window.get(), function.text(u"gnbh"));
            // A line edit takes the focus first, then the window is asked to take it. The check is
            // that the focus leaves the line edit, not where it goes.
            auto *const menu = new QLineEdit(window.get());
            menu->show();
            menu->setFocus();
            window->setFocus();
            if (QApplication::focusWidget() == menu)
                complaints += function.text(u"gnmch") + u": leaves the keys to the menu"_s;
            // It goes before the keys are pressed, since a focused line edit would claim some of
            // them, such as Ctrl+A.
            delete menu;
            ++opened;
            // Qt passes over the shortcuts of disabled actions. Of two actions on F5 with one
            // disabled, the clash would stay unseen.
            for (QAction *const action : window->findChildren<QAction *>())
                action->setEnabled(true);
            QStringList twice = keys.pressAll(*window);
            // Shortcuts on hidden pages don't take part, so pages are brought to the front in
            // turn. The pressing above has covered the page that was in front at the start.
            for (auto *const pages : window->findChildren<QTabWidget *>()) {
                const QSignalBlocker unseen(pages); // some ask at once for what is missing
                for (int page = 1; page < pages->count(); ++page) {
                    pages->setCurrentIndex(page);
                    twice += keys.pressAll(*window);
                }
            }
            // A clash outside the tabs turns up again with every page, but is reported once.
            twice.removeDuplicates();
            if (!twice.isEmpty())
                complaints += function.text(u"gnmch") + u": "_s + twice.join(u' ');
        }
        // Windows that are unknown or refuse to open are passed over, so without this count the
        // test could succeed having tried hardly any. Complaints are gathered to the end, so one
        // run names all the windows concerned.
        QVERIFY(opened > 80);
        QVERIFY2(complaints.isEmpty(), qPrintable(complaints.join(u'\n')));
    }
};

QTEST_MAIN(WindowsTest)
#include "WindowsTest.moc"
