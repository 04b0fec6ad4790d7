/*
 * Checks that a command behaves the same whether it is run by key, button or menu, and that the
 * tool bar can be reached without a mouse. The tests put a Commands object on a window, collect
 * the names that its run function is called with, and compare them. Real key presses need an
 * active window, so each window is shown and waited for first.
 */
#include "platform/widgets/Commands.h"
#include "platform/widgets/Look.h"
#include "tests/support/TestUser.h"

#include <QApplication>
#include <QLineEdit>
#include <QMenu>
#include <QPushButton>
#include <QTest>
#include <QToolBar>
#include <QToolButton>
#include <QVBoxLayout>

using namespace Qt::StringLiterals;

class CommandsTest : public QObject
{
    Q_OBJECT

private slots:
    void initTestCase() { applyLook(*qApp); }
    void oneActionEverywhere();
    void commandsWithoutKeys();
};

void CommandsTest::oneActionEverywhere()
{
    QWidget window;
    Commands commands(&window);
    QStringList run;
    commands.run = [&](const QString &name) { run += name; };
    // A caption carries its key, as a letter after & or as F5 in brackets. The entry with only the
    // caption 打印(&P) has no name to run; it is the head of those that name it as parent, without
    // the key.
    commands.add({ { .caption = u"保存单据(&S)"_s, .name = u"Msave_dj"_s }, { .caption = u"打印(&P)"_s },
        { .caption = u"打印预览"_s, .name = u"printview"_s, .parent = u"打印"_s },
        { .caption = u"计算器(F5)"_s, .name = u"calculator"_s }, { .caption = u"辅助功能"_s },
        { .caption = u"保存网格宽度"_s, .name = u"widths"_s, .parent = u"辅助功能"_s } });
    auto *rows = new QVBoxLayout(&window);
    QToolBar *bar = commands.makeToolBar();
    QPushButton *button = commands.makeKeyButton(u"calculator");
    rows->addWidget(bar);
    rows->addWidget(button);
    window.show();
    window.activateWindow();
    QVERIFY(QTest::qWaitForWindowActive(&window));

    press(u"Alt+S"_s);
    press(u"F5"_s);
    button->click();
    // The key F5 and the button beside the tool bar both end in the same command, so it is there
    // twice.
    QCOMPARE(run, QStringList({ u"Msave_dj"_s, u"calculator"_s, u"calculator"_s }));

    // Return alone takes the first entry below 打印; Right goes on to the menu of 辅助功能 before it.
    for (const auto &[way, found] : { std::pair(u""_s, u"printview"_s), std::pair(u"Right, "_s, u"widths"_s) }) {
        press(u"Alt+P"_s); // opens what stands below it
        for (const QString &key : (way + u"Return"_s).split(u", "_s)) {
            // Looked up again for each key, since Right puts another menu in the place of the open
            // one. The keys go to the menu itself, not to the window.
            QVERIFY(QApplication::activePopupWidget());
            QTest::keySequence(QApplication::activePopupWidget(), QKeySequence(key));
        }
        QCOMPARE(run.last(), found);
        window.activateWindow(); // offscreen, a closed menu doesn't give the focus back
        QTRY_COMPARE(QGuiApplication::focusWindow(), window.windowHandle());
    }

    run.clear();
    // The name is written in capitals here and must still find the command.
    commands.setAllowed(u"CALCULATOR", false);
    commands.setUsable(u"calculator", true); // the window's state gives no right
    press(u"F5"_s);
    button->click();
    QVERIFY(run.isEmpty());
    // Allowed and usable are separate conditions: a command that isn't allowed stays disabled
    // however often it is set usable.
    QVERIFY(!button->isEnabled());
}

// F10 leads to them, and back to where somebody was.
void CommandsTest::commandsWithoutKeys()
{
    QWidget window;
    Commands commands(&window);
    QStringList run;
    commands.run = [&](const QString &name) { run += name; };
    commands.add(
        { { .caption = u"保存单据(&S)"_s, .name = u"save"_s }, { .caption = u"数据导出"_s, .name = u"export"_s } });
    auto *const rows = new QVBoxLayout(&window);
    auto *const field = new QLineEdit;
    rows->addWidget(commands.makeToolBar());
    rows->addWidget(field);
    window.show();
    QVERIFY(QTest::qWaitForWindowActive(&window));
    field->setFocus();
    // Esc leaves the bar without running anything, and the focus returns to the field it came
    // from.
    press(u"F10, Esc"_s);
    QVERIFY(field->hasFocus() && run.isEmpty());
    // F10 stands on the first command, Right goes to the second, and Return runs it and gives the
    // focus back.
    press(u"F10, Right, Return"_s);
    QVERIFY(field->hasFocus());
    QCOMPARE(run, QStringList(u"export"_s));

    // Above a page that has none, to those of the whole program.
    QWidget program;
    auto *const band = new QWidget(&program);
    // The property marks the widget whose buttons F10 turns to when the window has no commands of
    // its own.
    band->setProperty("band", true);
    auto *const help = new QToolButton(band);
    auto *const start = new QLineEdit(&program);
    program.show();
    QVERIFY(QTest::qWaitForWindowActive(&program));
    start->setFocus();
    press(u"F10"_s);
    QVERIFY(help->hasFocus());
    press(u"Esc"_s);
    QVERIFY(start->hasFocus());
}

QTEST_MAIN(CommandsTest)
#include "CommandsTest.moc"
