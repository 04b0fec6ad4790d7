#include "tests/support/TestUser.h"
#include "platform/widgets/Message.h"

#include <QLineEdit>
#include <QShortcut>
#include <QtTest>

using namespace Qt::StringLiterals;

class TestUserTest : public QObject
{
    Q_OBJECT

private slots:
    void keysAndAnswers()
    {
        QWidget window;
        QLineEdit first(&window), second(&window);
        second.move(0, 40);
        bool answer = false;
        QShortcut shortcut(QKeySequence(u"Ctrl+D"_s), &window);
        connect(&shortcut, &QShortcut::activated, &window, [&] { answer = ask(&window, u"确定要删除吗?"_s); });
        window.show();
        QVERIFY(QTest::qWaitForWindowActive(&window));

        type(u"药A"_s);
        press(u"Tab"_s);
        type(u"b"_s);
        QCOMPARE(first.text(), u"药A"_s);
        QCOMPARE(second.text(), u"b"_s);

        const Answer yes(u"要删除"_s, u"Y"_s);
        press(u"Ctrl+D"_s);
        QVERIFY(answer);
        press(u"Backspace"_s);
        QCOMPARE(second.text(), QString());
    }

    void unexpectedBoxFails()
    {
        QEXPECT_FAIL("", "nobody said that it would open", Continue);
        tell(nullptr, u"库存不足"_s);
    }

    void answerWithoutQuestionFails()
    {
        QEXPECT_FAIL("", "it never opened", Continue);
        const Answer never(u"没有"_s);
    }
};

QTEST_MAIN(TestUserTest)
#include "TestUserTest.moc"
