#include "platform/widgets/Progress.h"
#include "platform/data/SideQuery.h"
#include "platform/data/Soon.h"
#include "platform/widgets/Field.h"
#include "platform/widgets/Grid.h"
#include "platform/widgets/Guard.h"
#include "platform/widgets/KeptKeys.h"
#include "platform/widgets/Look.h"
#include "platform/widgets/Message.h"
#include "tests/support/TestShop.h"
#include "tests/support/TestUser.h"

#include <QApplication>
#include <QCheckBox>
#include <QCloseEvent>
#include <QComboBox>
#include <QDialog>
#include <QLineEdit>
#include <QListWidget>
#include <QMenu>
#include <QPushButton>
#include <QShortcut>
#include <QTest>
#include <QThread>
#include <QTimer>
#include <QVBoxLayout>
#include <QWindow>

#include <thread>

using namespace Qt::StringLiterals;

class ProgressTest : public QObject
{
    Q_OBJECT

private slots:
    void initTestCase() { applyLook(*qApp); }
    void loopStopsOnCancel();
    void statementStopsOnCancel();
    void typingGoesOnAfterTheWait();
    void scansArriveAfterTheWait();
    void typedBeforeTheBoxOpens();
    void enteredTooOften_data();
    void enteredTooOften();
    void clickedBeforeTheBoxOpens_data();
    void clickedBeforeTheBoxOpens();
    void nothingBeginsInAStatement();
    void cellsAreTakenAfterTheStatement();
    void closedWindowsOutliveTheirHandlers();
    void aMenuOutlivesItsEntry_data();
    void aMenuOutlivesItsEntry();
    void anOpenListHoldsNothingUp();
    void aDialogIsLeftMeanwhile();

private:
    static void escape()
    {
        QWidget *box = QApplication::activeModalWidget();
        QVERIFY(box);
        QTest::keyClick(box, Qt::Key_Return); // a scanner's
        QVERIFY(box->findChild<QPushButton *>()->isEnabled());
        QTest::keyClick(box, Qt::Key_Escape);
    }
    // As soon as the box shows. No timer fires then.
    static void meanwhile(const std::function<void()> &work)
    {
        std::thread([work] {
            QThread::msleep(1200);
            QMetaObject::invokeMethod(qApp, work, Qt::QueuedConnection);
        }).detach();
    }
};

void ProgressTest::loopStopsOnCancel()
{
    meanwhile(escape);
    QElapsedTimer time;
    time.start();
    const auto work = [&] {
        Progress progress(nullptr, u"正在重算库存..."_s, Progress::CanCancel);
        for (int done = 0; done < 2000; ++done) {
            progress.step(done, 2000);
            if (time.elapsed() < 1000)
                QVERIFY(!QApplication::activeModalWidget()); // not for short work
            QThread::msleep(10);
        }
    };
    QVERIFY_EXCEPTION_THROWN(work(), Refused);
    QVERIFY(!QApplication::activeModalWidget());
}

void ProgressTest::statementStopsOnCancel()
{
    TestShop shop;
    Progress::watch(shop.database());
    meanwhile(escape);
    QElapsedTimer time;
    time.start();
    QVERIFY_EXCEPTION_THROWN(shop.database().run(u"select pg_sleep(20)"_s), std::exception);
    QVERIFY(time.elapsed() < 20'000);
    QVERIFY(!QApplication::activeModalWidget());
    QCOMPARE(shop.database().run(u"select 1 as one"_s).first().integer(u"one"), 1);
}

// Not every desktop gives the focus back when two boxes have followed each other.
void ProgressTest::typingGoesOnAfterTheWait()
{
    TestShop shop;
    Progress::watch(shop.database());
    TextField code(u"cardcode"_s);
    code.Field::setText(u"nobody"_s); // which the next scan replaces
    code.setVisible(true);
    QVERIFY(QTest::qWaitForWindowActive(&code));
    code.selectAll();
    for (int i = 0; i < 2; ++i)
        shop.database().run(u"select pg_sleep(1.1)"_s);
    QTRY_VERIFY(code.hasFocus());
    QTest::qWait(1);
    QCOMPARE(code.selectedText(), u"nobody"_s);
    for (const Qt::WindowModality modality : { Qt::NonModal, Qt::ApplicationModal }) {
        QLineEdit above; // has just opened
        above.setWindowModality(modality);
        above.show();
        shop.database().run(u"select pg_sleep(1.1)"_s);
        QTRY_VERIFY(above.hasFocus());
    }
}

// Four articles and a command, scanned and typed before and after the box opens.
void ProgressTest::scansArriveAfterTheWait()
{
    QWidget window;
    QVBoxLayout rows(&window);
    QLineEdit code;
    rows.addWidget(&code);
    QStringList heard;
    const auto hear = [&] { heard += code.text(), code.clear(); };
    connect(&code, &QLineEdit::returnPressed, &window, hear);
    connect(new QShortcut(Qt::Key_F12, &window), &QShortcut::activated, &window, [&] { heard += u"F12"_s; });
    window.show();
    QVERIFY(QTest::qWaitForWindowActive(&window));

    int scanned = 0;
    QTimer scanner;
    connect(&scanner, &QTimer::timeout, &window, [&] {
        if (++scanned < 5)
            type(QString::number(scanned));
        press(scanned < 5 ? u"Return"_s : u"F12"_s);
        if (scanned == 5)
            scanner.stop();
    });
    scanner.start(300);
    {
        Progress progress(&window, u"正在等待应答..."_s, Progress::CanCancel);
        progress.waitFor([&] { return scanned == 5 && QApplication::activeModalWidget(); });
        QCOMPARE(heard, QStringList());
    }
    QTRY_COMPARE(heard, (QStringList{ u"1"_s, u"2"_s, u"3"_s, u"4"_s, u"F12"_s }));
}

// The program looks at it only when the statement has taken a while.
void ProgressTest::typedBeforeTheBoxOpens()
{
    TestShop shop;
    Progress::watch(shop.database());
    QLineEdit code;
    code.show();
    QVERIFY(QTest::qWaitForWindowActive(&code));
    const auto press7
        = [&] { qt_handleKeyEvent(code.windowHandle(), QEvent::KeyPress, Qt::Key_7, Qt::NoModifier, u"7"_s); };
    QMetaObject::invokeMethod(&code, press7, Qt::QueuedConnection);
    shop.database().run(u"select pg_sleep(1.6)"_s);
    QTRY_COMPARE(code.text(), u"7"_s);
}

void ProgressTest::enteredTooOften_data()
{
    QTest::addColumn<bool>("isCancelled");
    QTest::addColumn<QString>("scanned"); // meanwhile
    QTest::addColumn<QString>("box");
    QTest::newRow("done") << false << QString() << u"是否打印小票"_s;
    QTest::newRow("cancelled") << true << u"6901234567892"_s << u"请重新扫描：\n6901234567892"_s;
}

// Impatient Enters on 确定: they answer no box that follows, and pay nothing more.
void ProgressTest::enteredTooOften()
{
    QFETCH(const bool, isCancelled);
    QFETCH(const QString, scanned);
    QFETCH(const QString, box);
    TestShop shop;
    Progress::watch(shop.database());
    QDialog checkout;
    QPushButton confirm(u"确定"_s, &checkout);
    int begun = 0;
    connect(&confirm, &QPushButton::clicked, &checkout, [&] {
        guarded(&checkout, [&] {
            ++begun;
            shop.database().run(isCancelled ? u"select pg_sleep(20)"_s : u"select pg_sleep(1.6)"_s);
            ask(&checkout, u"是否打印小票？"_s);
        });
    });
    checkout.show();
    QVERIFY(QTest::qWaitForWindowActive(&checkout));
    bool isOpen = false;
    const Answer answer(box, [&] {
        QTest::qWait(200);
        isOpen = QApplication::activeModalWidget() && QApplication::activeModalWidget()->objectName() == u"message";
        press(u"Escape"_s);
    });
    meanwhile([=] {
        for (const QString &each : { QString(), QString(), scanned }) {
            type(each);
            QTest::keyClick(QApplication::activeModalWidget(), Qt::Key_Return);
        }
        if (isCancelled)
            escape();
    });
    press(u"Return"_s);
    QTRY_VERIFY(isOpen);
    QTRY_VERIFY(!KeptKeys::isTyping());
    QCOMPARE(begun, 1);
}

void ProgressTest::clickedBeforeTheBoxOpens_data()
{
    QTest::addColumn<bool>("isPressed");
    QTest::newRow("while the program is busy") << false;
    QTest::newRow("what has been typed is stored between press and release") << true;
}

// It holds once, but not for the command that is at work, nor for a button that says something else by then; what is
// typed after it goes where it led.
void ProgressTest::clickedBeforeTheBoxOpens()
{
    QFETCH(const bool, isPressed);
    TestShop shop;
    Progress::watch(shop.database());
    QWidget window;
    QVBoxLayout rows(&window);
    QLineEdit first, second;
    QCheckBox check(u"启用"_s);
    QPushButton store(u"保存"_s), command(u"暂停"_s);
    QListWidget list;
    list.addItems({ u"甲"_s, u"乙"_s });
    for (QWidget *const each : QList<QWidget *>{ &first, &second, &check, &store, &command, &list })
        rows.addWidget(each);
    QStringList done;
    connect(&store, &QPushButton::clicked, &window, [&] {
        done += store.text();
        shop.database().run(u"select pg_sleep(1.6)"_s);
        command.setText(u"删除"_s);
    });
    connect(&command, &QPushButton::clicked, &window, [&] { done += command.text(); });
    connect(&list, &QListWidget::itemClicked, &window, [&] { done += u"row"_s; });
    connect(&list, &QListWidget::itemDoubleClicked, &window, [&] { done += u"opened"_s; });
    window.show();
    QVERIFY(QTest::qWaitForWindowActive(&window));
    first.setFocus();

    int time = 10'000;
    const auto mouse = [&](const QWidget &at, QEvent::Type type) {
        const QPoint place = at.mapTo(&window, QPoint(8, 8));
        const bool isPress = type == QEvent::MouseButtonPress;
        qt_handleMouseEvent(window.windowHandle(), place, window.mapToGlobal(place),
            isPress ? Qt::LeftButton : Qt::NoButton, Qt::LeftButton, type, {}, time += 50);
    };
    const auto click = [&](const QWidget &at) {
        mouse(at, QEvent::MouseButtonPress);
        mouse(at, QEvent::MouseButtonRelease);
    };
    const auto goOn = [&] {
        if (isPressed)
            mouse(check, QEvent::MouseButtonRelease);
        click(store);
        if (!isPressed)
            click(check);
        click(command);
        click(*list.viewport());
        click(second);
        type(u"7"_s);
    };
    QMetaObject::invokeMethod(&window, goOn, Qt::QueuedConnection);
    if (isPressed) {
        mouse(check, QEvent::MouseButtonPress);
        shop.database().run(u"select pg_sleep(1.6)"_s);
    } else {
        click(store);
    }
    QTRY_COMPARE(second.text(), u"7"_s);
    QVERIFY(check.isChecked());
    QCOMPARE(done, (QStringList{ u"保存"_s, u"row"_s }));
    QCOMPARE(first.text(), QString());
}

// It would find the database busy, and what was scanned would be lost.
void ProgressTest::nothingBeginsInAStatement()
{
    TestShop shop;
    Progress::watch(shop.database());
    int done = 0;
    const auto work = [&] {
        shop.database().run(u"select 1"_s);
        ++done;
    };
    soon(this, work);
    QTimer::singleShot(1100, this, work);
    SideQuery side(shop.connection());
    side.ask(0, { u"select pg_sleep(1.1)"_s }, [&](const Rows &) { work(); });
    shop.database().run(u"select pg_sleep(1.6)"_s);
    QCOMPARE(done, 0);
    QTRY_COMPARE(done, 3);
}

// Enter, and at once the next cell, while the head of the document is still being stored.
void ProgressTest::cellsAreTakenAfterTheStatement()
{
    TestShop shop;
    Progress::watch(shop.database());
    Dataset lines(shop.database());
    lines.open(u"select '' as spbh, '' as pihao"_s);
    QStringList taken;
    lines.onTyped = [&](const QString &name, const QVariant &typed) {
        shop.database().run(u"select 1"_s);
        taken += name + u' ' + typed.toString();
        return std::nullopt;
    };
    Grid grid;
    grid.setDataset(&lines);
    grid.setColumns({ { .field = u"spbh"_s, .editable = true }, { .field = u"pihao"_s, .editable = true } });
    grid.show();
    QVERIFY(QTest::qWaitForWindowActive(&grid));
    grid.setFocus();
    grid.editCell();
    type(u"1"_s);
    QKeyEvent enter(QEvent::KeyPress, Qt::Key_Return, Qt::NoModifier);
    QApplication::sendEvent(QGuiApplication::focusWindow(), &enter);
    meanwhile([] { type(u"2"_s); });
    shop.database().run(u"select pg_sleep(1.6)"_s);
    QCOMPARE(taken, QStringList());
    QTRY_COMPARE(taken, QStringList{ u"spbh 1"_s });
    QTRY_VERIFY(!KeptKeys::isTyping());
    press(u"Return"_s);
    QTRY_COMPARE(taken, (QStringList{ u"spbh 1"_s, u"pihao 2"_s }));
}

// Who leaves after typing half a name: it is still looked up.
void ProgressTest::closedWindowsOutliveTheirHandlers()
{
    TestShop shop;
    Progress::watch(shop.database());
    const QPointer<QPushButton> leave = new QPushButton(u"退出"_s);
    leave->setAttribute(Qt::WA_DeleteOnClose);
    const auto lookUp = [&] {
        shop.database().run(u"select pg_sleep(1.3)"_s);
        QVERIFY(leave);
    };
    connect(leave, &QPushButton::clicked, leave, [&] {
        soon(leave, [&] { guarded(leave, lookUp); });
        leave->close();
    });
    leave->show();
    QVERIFY(QTest::qWaitForWindowActive(leave));
    click(leave, leave->rect().center());
    QTRY_VERIFY(!leave);
}

void ProgressTest::aMenuOutlivesItsEntry_data()
{
    QTest::addColumn<std::function<void()>>("work");
    const auto row = [](const char *name, const std::function<void()> &work) { QTest::newRow(name) << work; };
    row("statement", [] {
        TestShop shop;
        Progress::watch(shop.database());
        shop.database().run(u"select pg_sleep(1.3)"_s);
    });
    row("service", [] {
        QElapsedTimer time;
        time.start();
        Progress(nullptr, u"正在等待应答..."_s).waitFor([&] { return time.elapsed() > 300; });
    });
    row("dialog", [] {
        const Answer answer(u"赠品"_s, u"Escape"_s);
        QDialog dialog;
        dialog.setWindowTitle(u"选择赠品"_s);
        dialog.exec();
    });
}

// Qt goes on with the menu when its entry has done its work.
void ProgressTest::aMenuOutlivesItsEntry()
{
    QFETCH(const std::function<void()>, work);
    const QPointer<QMenu> menu = new QMenu;
    menu->setAttribute(Qt::WA_DeleteOnClose);
    bool isThere = false;
    connect(menu->addAction(u"赠品"_s), &QAction::triggered, this, [&] {
        work();
        isThere = menu;
    });
    menu->popup({});
    QVERIFY(QTest::qWaitForWindowExposed(menu));
    press(u"Down, Return"_s);
    QVERIFY(isThere);
    QTRY_VERIFY(!menu);
}

// The box closes it, though the windows below stay open.
void ProgressTest::anOpenListHoldsNothingUp()
{
    QComboBox list;
    list.addItems({ u"现金"_s, u"刷卡"_s });
    list.show();
    QVERIFY(QTest::qWaitForWindowActive(&list));
    list.showPopup();
    Progress progress(&list, u"正在等待应答..."_s);
    progress.waitFor([] { return QApplication::activeModalWidget(); });
    QVERIFY(!QApplication::activePopupWidget());
    QCloseEvent cross; // of the window below
    QApplication::sendEvent(list.windowHandle(), &cross);
    QVERIFY(!cross.isAccepted() && list.isVisible());
}

// By what the program has heard, say.
void ProgressTest::aDialogIsLeftMeanwhile()
{
    QDialog dialog;
    dialog.show();
    QTimer::singleShot(100, &dialog, &QDialog::accept);
    QElapsedTimer time;
    time.start();
    Progress(&dialog, u"正在等待应答..."_s).waitFor([&] { return time.elapsed() > 300; });
    QVERIFY(!dialog.isVisible());
}

QTEST_MAIN(ProgressTest)
#include "ProgressTest.moc"
