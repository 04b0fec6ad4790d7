/*
 * Plays a user at message boxes and dialogs, with keys, the mouse and a scanner that types like a
 * keyboard, and checks the answers and where the keys end up. tell(), ask() and exec() return only
 * when their box has closed, so an Answer is set up before them: it names words of the box and can
 * hold the keys or the function that deal with it. Codes scanned meanwhile belong to the window
 * below, to its field or to the function given to takeScans(), and may arrive late, so many checks
 * wait or retry.
 */
#include "platform/widgets/Message.h"

#include "platform/widgets/Dialog.h"
#include "platform/widgets/Field.h"
#include "platform/widgets/Guard.h"
#include "platform/widgets/Look.h"
#include "platform/widgets/Progress.h"
#include "platform/widgets/Scans.h"
#include "tests/support/TestUser.h"

#include <QApplication>
#include <QElapsedTimer>
#include <QLineEdit>
#include <QMenu>
#include <QPlainTextEdit>
#include <QShortcut>
#include <QTest>
#include <QVBoxLayout>

using namespace Qt::StringLiterals;

class MessageTest : public QObject
{
    Q_OBJECT

private slots:
    void initTestCase() { applyLook(*qApp); }
    void keysAnswer_data();
    void keysAnswer();
    void heldEnterAnswersNothing();
    void followsTheMouse();
    void longTextsFitTheScreen();
    void oneMessageForOneEvent();
    void scansArriveAfterwards();
    void keptScanOpensTheNextBox();
    void scannedRightBefore_data();
    void scannedRightBefore();
    void dialogsOverATill_data();
    void dialogsOverATill();
    void typedBeforeAShortcut();
    void typedIntoWhatOpens();
    void scannedOverAMenu();
    void exceptionsEndHere();
};

void MessageTest::keysAnswer_data()
{
    QTest::addColumn<int>("buttons");
    QTest::addColumn<bool>("yesIsDefault");
    QTest::addColumn<QString>("keys");
    QTest::addColumn<bool>("answer");
    const int yesNo = Question::YesNo, okCancel = Question::OkCancel;
    QTest::newRow("Enter does no harm") << yesNo << false << u"Return"_s << false;
    QTest::newRow("Enter on a chosen default") << okCancel << true << u"Return"_s << true;
    // Left moves the focus from No to Yes, and Return presses the button with the focus, so the
    // answer is true although Yes isn't the default.
    QTest::newRow("Enter on the button with the focus") << yesNo << false << u"Left, Return"_s << true;
    QTest::newRow("letter") << yesNo << false << u"Y"_s << true;
    QTest::newRow("letter for cancel") << okCancel << true << u"X"_s << false;
    QTest::newRow("Esc") << okCancel << true << u"Esc"_s << false;
}

void MessageTest::keysAnswer()
{
    QFETCH(int, buttons);
    QFETCH(bool, yesIsDefault);
    QFETCH(QString, keys);
    const Answer answer(u"退出"_s, keys);
    const Question question{ .buttons = Question::Buttons(buttons), .yesIsDefault = yesIsDefault };
    QTEST(ask(nullptr, u"您确定要退出单据吗?"_s, question), "answer");
}

void MessageTest::heldEnterAnswersNothing()
{
    const Answer stays(u"退出"_s, [] {
        // The last argument marks a key that repeats because it is held down, such as a Return
        // that has just closed something else.
        QKeyEvent again(QEvent::KeyPress, Qt::Key_Return, Qt::NoModifier, u"\r"_s, true);
        QApplication::sendEvent(QGuiApplication::focusWindow(), &again);
        // The box has to be open still; only the fresh Return below may close it.
        QVERIFY(QApplication::activeModalWidget());
        press(u"Return"_s);
    });
    tell(nullptr, u"您确定要退出单据吗?"_s);
}

void MessageTest::followsTheMouse()
{
    QPoint moved;
    const Answer drags(u"退出"_s, [&] {
        QWidget *const box = QApplication::activeModalWidget();
        const QPoint before = box->pos();
        QTest::mousePress(box, Qt::LeftButton, {}, { 30, 10 });
        // From (30, 10) to (50, 25) makes a way of (20, 15). The box moves along, so the mouse is
        // over its point (30, 10) again when the button is released.
        QTest::mouseMove(box, { 50, 25 });
        QTest::mouseRelease(box, Qt::LeftButton, {}, { 30, 10 });
        moved = box->pos() - before;
        press(u"Return"_s);
    });
    tell(nullptr, u"您确定要退出单据吗?"_s);
    QCOMPARE(moved, QPoint(20, 15));
}

void MessageTest::longTextsFitTheScreen()
{
    // The text has 13 characters, so these are 13, 390 and 1300000 of them. The first two fit
    // without a scroll bar, the last one needs it within the same greatest size.
    for (const int times : { 1, 30, 100000 }) {
        QSize size;
        bool scrolls = false;
        const Answer answer(u"批号"_s, [&] {
            const QWidget *box = QApplication::activeModalWidget();
            size = box->size();
            scrolls = box->findChild<QPlainTextEdit *>()->verticalScrollBarPolicy() != Qt::ScrollBarAlwaysOff;
            press(u"Return"_s);
        });
        tell(nullptr, u"批号260811库存不足!"_s.repeated(times));
        QVERIFY2(size.width() <= 620 && size.height() <= 500, qPrintable(QString::number(size.height())));
        QCOMPARE(scrolls, times == 100000);
    }
}

// What a refused field and the refused row behind it say at once is one message to the user.
void MessageTest::oneMessageForOneEvent()
{
    QWidget window;
    auto *rows = new QVBoxLayout(&window);
    auto *refused = new QLineEdit, *other = new QLineEdit;
    rows->addWidget(refused);
    rows->addWidget(other);
    window.show();
    window.activateWindow();
    // The focus starts elsewhere, so its arrival in the refused field must come from the third
    // argument of tellSoon().
    other->setFocus();

    const Answer first(u"数量"_s, [&] {
        tellSoon(&window, u"数量不能为零"_s); // again, while it is on the screen
        tellSoon(&window, u"网络已断开"_s); // another matter: after it
        press(u"Return"_s);
    });
    const Answer second(u"网络已断开"_s);
    // Both calls return at once, and the first text stands for both. The second has no Answer, as
    // its box must not appear.
    tellSoon(&window, u"数量不能为零"_s, refused);
    tellSoon(&window, u"这一行没有保存"_s);
    QTRY_VERIFY(refused->hasFocus());
    QTest::qWait(10);
}

// A scanner doesn't wait until a question is answered, and doesn't answer it.
void MessageTest::scansArriveAfterwards()
{
    QWidget window;
    auto *rows = new QVBoxLayout(&window);
    auto *code = new QLineEdit;
    rows->addWidget(code);
    QStringList heard;
    connect(code, &QLineEdit::returnPressed, &window, [&] { heard += code->text(), code->clear(); });
    window.show();
    QVERIFY(QTest::qWaitForWindowActive(&window));
    // YP0001 begins with the letter that answers Yes, and each code ends in a Return that would
    // press a button. Only the N at the end may count, so ask() has to return false.
    const auto scanTwice = [] {
        for (const QString &article : { u"YP0001"_s, u"6900000010205"_s }) {
            type(article.first(1));
            QTest::keyClick(
                QGuiApplication::focusWindow(), Qt::Key_Shift); // how a scanner writes capitals and brackets
            type(article.sliced(1));
            press(u"Return"_s);
        }
        press(u"N"_s);
    };
    {
        const Answer no(u"确定要删除吗?"_s, scanTwice);
        QVERIFY(!ask(&window, u"确定要删除吗?"_s));
    }
    QTRY_COMPARE(heard, (QStringList{ u"YP0001"_s, u"6900000010205"_s }));

    // A till takes them itself. The first one makes it say something; the second waits for that, too.
    QStringList taken;
    takeScans(&window, [&](const QString &article) {
        taken += article;
        if (taken.size() == 1)
            tellSoon(&window, u"库存不足"_s);
    });
    // The message comes after the first code, and the second must not be handed over while it is
    // open, so the list still has one entry.
    const Answer no(u"确定要删除吗?"_s, scanTwice), read(u"库存不足"_s, [&] {
        QCOMPARE(taken.size(), 1);
        press(u"Return"_s);
    });
    QVERIFY(!ask(&window, u"确定要删除吗?"_s));
    QTRY_COMPARE(taken, (QStringList{ u"YP0001"_s, u"6900000010205"_s }));
    QCOMPARE(heard.size(), 2);

    // Nor does a dialog get them that opens next.
    const Answer leave(u"确定要退出吗?"_s, scanTwice), password(u"交班口令"_s, [] {
        // Keys let through by mistake would arrive in this time and be returned as the text, which
        // has to be empty.
        QTest::qWait(200);
        press(u"Return"_s);
    });
    QVERIFY(!ask(&window, u"确定要退出吗?"_s));
    QCOMPARE(askText(window.focusWidget(), u"交班口令"_s, {}), QString());
    QTRY_COMPARE(taken.size(), 4);
}

// What a box has kept is refused below it, in a box that hears its keys.
void MessageTest::keptScanOpensTheNextBox()
{
    QLineEdit code;
    connect(&code, &QLineEdit::returnPressed, &code, [&] { tellSoon(&code, u"没有此商品"_s); });
    code.show();
    QVERIFY(QTest::qWaitForWindowActive(&code));
    // The first Return ends the code, the second closes the box. The code then reaches the field
    // below, whose handler asks for the next message, and that one must hear Esc.
    const Answer kept(u"库存不足"_s, [] {
        type(u"134567890123456789"_s);
        press(u"Return, Return"_s);
    });
    const Answer refused(u"没有此商品"_s, u"Esc"_s);
    tell(&code, u"库存不足"_s);
}

void MessageTest::scannedRightBefore_data()
{
    QTest::addColumn<std::function<void(QWidget *)>>("open");
    // The parameter turns each lambda into the std::function that the column holds; given to <<
    // directly, it would keep a type of its own.
    const auto row = [](const char *name, const std::function<void(QWidget *)> &open) { QTest::newRow(name) << open; };
    row("message", [](QWidget *at) { tell(at, u"库存不足"_s); });
    row("message after a wait", [](QWidget *at) {
        {
            QElapsedTimer time;
            time.start();
            Progress(at, u"正在保存..."_s).waitFor([&time] { return time.elapsed() > 200; });
        }
        tell(at, u"库存不足"_s);
    });
    row("dialog that nobody has asked for", [](QWidget *at) {
        Dialog dialog(at, u"库存不足"_s);
        dialog.addConfirm();
        answerOf(&dialog);
    });
}

// The program was busy, and looks at it only now.
void MessageTest::scannedRightBefore()
{
    QFETCH(const std::function<void(QWidget *)>, open);
    QLineEdit code;
    code.show();
    QVERIFY(QTest::qWaitForWindowActive(&code));
    const auto scan = [&] {
        // For a digit the character is also Qt's key code: 6 is 0x36, as is Qt::Key_6. The keys
        // name the field's own window, though a box may be open when they are handled.
        for (const QChar letter : u"6900000010205"_s)
            qt_handleKeyEvent(code.windowHandle(), QEvent::KeyPress, letter.unicode(), Qt::NoModifier, letter);
        qt_handleKeyEvent(code.windowHandle(), QEvent::KeyPress, Qt::Key_Return, Qt::NoModifier, u"\r"_s);
    };
    // Queued, so the scan runs only once open() lets events be handled, when the box is already on
    // its way.
    QMetaObject::invokeMethod(&code, scan, Qt::QueuedConnection);
    const Answer read(u"库存不足"_s, [] {
        QTest::qWait(200);
        press(u"Return"_s);
    });
    open(&code);
    QTRY_COMPARE(code.text(), u"6900000010205"_s);
}

void MessageTest::dialogsOverATill_data()
{
    QTest::addColumn<bool>("isNested"); // over another dialog
    QTest::addColumn<QString>("accepts"); // the field with the focus: codes that begin so
    QTest::addColumn<QString>("typed");
    QTest::addColumn<QString>("inField");
    QTest::addColumn<QStringList>("atTill");
    QTest::addColumn<int>("forEachKey"); // milliseconds
    const QString article = u"6900000010205"_s, card = u"8WWW00001"_s, nothing;
    QTest::newRow("a name") << false << u"none"_s << article << nothing << QStringList{ article } << 0;
    // 13 digits at 60 ms each take about 780 ms and still count as one code.
    QTest::newRow("a slow scanner") << false << u"none"_s << article << nothing << QStringList{ article } << 60;
    QTest::newRow("two dialogs") << true << u"none"_s << article << nothing << QStringList{ article } << 0;
    QTest::newRow("a field for cards") << false << u"8"_s << card << card << QStringList() << 0;
    QTest::newRow("an article in it") << true << u"8"_s << article << nothing << QStringList{ article } << 0;
    QTest::newRow("a finder") << false << nothing << article << article << QStringList() << 0;
    // These letters come without a pause, too, yet they stay in the field: speed alone doesn't
    // make a code.
    QTest::newRow("somebody types") << false << u"none"_s << u"Wang"_s << u"Wang"_s << QStringList() << 0;
}

// No dialog has to ask for it.
void MessageTest::dialogsOverATill()
{
    QFETCH(bool, isNested);
    QFETCH(QString, accepts);
    QFETCH(QString, typed);
    QFETCH(int, forEachKey);
    QWidget till;
    till.show();
    QVERIFY(QTest::qWaitForWindowActive(&till));
    QStringList taken;
    takeScans(&till, [&](const QString &code) { taken += code; });
    QString text;
    const auto open = [&](QWidget *at) {
        Dialog dialog(at, u"姓名"_s);
        auto *const field = new QLineEdit;
        dialog.content()->addWidget(field);
        if (accepts != u"none")
            acceptScans(field, [&](const QString &code) { return code.startsWith(accepts); });
        const Answer answer(u"姓名"_s, [&] {
            for (const QChar letter : typed) {
                type(letter);
                QTest::qWait(forEachKey);
            }
            press(u"Return"_s);
            QTest::qWait(100);
            // Read before the dialog closes, since the field is destroyed with it at the end of
            // open().
            text = field->text();
            dialog.reject();
        });
        dialog.exec();
    };
    if (isNested) {
        Dialog below(&till, u"收款"_s);
        const Answer answer(u"收款"_s, [&] {
            open(&below);
            below.reject();
        });
        below.exec();
    } else {
        open(&till);
    }
    QTEST(text, "inField");
    // A code may be handed over only after the dialogs have closed, and QTEST compares once
    // without waiting.
    QTest::qWait(20);
    QTEST(taken, "atTill");
}

// It closes, and nothing in it is chosen. A reader of magnetic strips writes marks around the number of a card.
// An amount, F7 and another one, faster than somebody looks.
void MessageTest::typedBeforeAShortcut()
{
    QWidget till;
    till.show();
    QVERIFY(QTest::qWaitForWindowActive(&till));
    takeScans(&till, [](const QString &) {});
    Dialog dialog(&till, u"收款"_s);
    auto *const amount = new QLineEdit, *const rebate = new QLineEdit;
    for (QLineEdit *const each : { amount, rebate })
        dialog.content()->addWidget(each);
    QObject::connect(
        new QShortcut(Qt::Key_F7, &dialog), &QShortcut::activated, rebate, [rebate] { rebate->setFocus(); });
    const Answer pays(u"收款"_s, [] {
        QTest::qWait(10); // until the dialog keeps codes for the till
        type(u"20"_s);
        press(u"F7"_s);
        type(u"5"_s);
        QTest::qWait(200);
        press(u"Esc"_s);
    });
    dialog.exec();
    // 20 has to be in its field before F7 moves the focus. If the shortcut overtook it, the amount
    // would be empty and the rebate 205.
    QCOMPARE(amount->text() + u' ' + rebate->text(), u"20 5"_s);
}

// A password, into the box that asks for a signature.
void MessageTest::typedIntoWhatOpens()
{
    QWidget till;
    till.show();
    QVERIFY(QTest::qWaitForWindowActive(&till));
    takeScans(&till, [](const QString &) {});
    Dialog dialog(&till, u"养护计划"_s);
    auto *const signer = new DialogField(u"yhy"_s);
    dialog.content()->addWidget(signer);
    QStringList passwords;
    // Typing into the field opens this box. All four digits must be in its password, the first one
    // too, and a single entry in the list shows that it opened once.
    signer->onOpen = [&] {
        Dialog signature(&dialog, u"授权签字"_s);
        auto *const password = new QLineEdit;
        password->setEchoMode(QLineEdit::Password);
        signature.content()->addWidget(password);
        const Answer signs(u"授权签字"_s, [&] {
            QTest::qWait(200);
            passwords += password->text();
            press(u"Esc"_s);
        });
        signature.exec();
    };
    const Answer plans(u"养护计划"_s, [] {
        QTest::qWait(10); // until the dialog keeps codes for the till
        type(u"1234"_s);
        // Longer than the 200 ms of the signature, so that this Esc finds the lower dialog on top
        // again.
        QTest::qWait(500);
        press(u"Esc"_s);
    });
    dialog.exec();
    QCOMPARE(passwords, QStringList{ u"1234"_s });
}

void MessageTest::scannedOverAMenu()
{
    QWidget till;
    till.show();
    QVERIFY(QTest::qWaitForWindowActive(&till));
    QStringList taken;
    takeScans(
        &till, [&](const QString &code) { taken += code; }, [](const QString &) { return true; });
    till.setFocus();
    QMenu menu(&till);
    bool isChosen = false;
    menu.addAction(u"取消整单交易"_s, &till, [&] { isChosen = true; });
    menu.popup({});
    // Marks the only entry, so a Return that reached the menu would choose it.
    press(u"Down"_s);
    type(u";7WWW00001?"_s);
    press(u"Return"_s);
    QTRY_COMPARE(taken, QStringList{ u"7WWW00001"_s });
    QVERIFY(!isChosen && !menu.isVisible());
}

void MessageTest::exceptionsEndHere()
{
    QStringList logged;
    // The log itself fails after noting the fault, and guarded() must bear that, too.
    setFaultLog([&](const QString &, const QString &details) {
        logged += details;
        throw std::runtime_error("no log either");
    });
    QVERIFY(guarded(nullptr, [] {}));
    QVERIFY(!guarded(nullptr, [] { throw Refused(); })); // ends silently
    QTest::qWait(10);
    // Each case has the words expected on the screen. Refused shows its text and isn't logged;
    // DatabaseFault shows the first text and logs the second; std::out_of_range shows a general
    // sentence and logs its what().
    const std::initializer_list<std::pair<QString, std::function<void()>>> cases{
        { u"库存不足"_s, [] { throw Refused(u"库存不足"_s); } },
        { u"服务器没有回答"_s, [] { throw DatabaseFault(u"服务器没有回答"_s, u"timeout"_s); } },
        { u"没有完成"_s, [] { throw std::out_of_range("index"); } },
    };
    for (const auto &[text, work] : cases) {
        const Answer answer(text);
        QVERIFY(!guarded(nullptr, work));
        // The message may open only after guarded() has returned, so events are handled here while
        // the Answer exists.
        QTest::qWait(10);
    }
    QCOMPARE(logged, QStringList({ u"timeout"_s, u"index"_s }));
}

QTEST_MAIN(MessageTest)
#include "MessageTest.moc"
