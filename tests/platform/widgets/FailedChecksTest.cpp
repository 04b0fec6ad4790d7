/*
 * Checks that a failed check inside a click doesn't end the program or leave it blocked. The test
 * starts its own executable again with the argument "fails"; this second process runs fail, breaks
 * a check twice and writes what happens to its standard output, which the first one compares.
 */
#include "platform/widgets/FailedChecks.h"

#include "platform/widgets/Look.h"
#include "platform/widgets/Progress.h"
#include "tests/support/TestUser.h"

#include <QApplication>
#include <QProcess>
#include <QPushButton>
#include <QTest>
#include <QThread>
#include <QTimer>

using namespace Qt::StringLiterals;

class FailedChecksTest : public QObject
{
    Q_OBJECT

private slots:
    void userGoesOn()
    {
        QProcess client;
        client.start(QApplication::applicationFilePath(), { u"fails"_s });
        QVERIFY(client.waitForFinished());
        // A crash would show here, even after the right output.
        QCOMPARE(client.exitStatus(), QProcess::NormalExit);
        QCOMPARE(client.readAllStandardOutput(), QByteArray("taken back, saved, taken back, saved, "));
    }
};

// A window whose button fails, twice, while a box says how far it is; what is typed into it can still be saved.
static int fail(QApplication &application)
{
    const auto say = [](const char *text) {
        fputs(text, stdout);
        // The output goes into a pipe and would otherwise wait in a buffer, to be lost if the
        // process ended abruptly.
        fflush(stdout);
    };
    applyLook(application);
    const FailedChecks outlived([=] { say("taken back, "); });
    QPushButton button;
    QObject::connect(&button, &QPushButton::clicked, [&button] {
        Progress progress(&button, u"正在重算库存..."_s);
        // Holds the events up for a second, so the check fails at about 1000 ms: before the timer
        // at 1250 and the next click at 1500.
        QThread::msleep(1000);
        progress.step(1, 2);
        // An empty list has no such element, so the check within at() fails while the progress box
        // still exists.
        qInfo() << QList<int>().at(qApp->arguments().size());
    });
    button.show();
    for (int time = 0; time < 2; ++time) {
        QTimer::singleShot(1500 * time, &button, &QPushButton::click);
        QTimer::singleShot(1500 * time + 1250, &button, [=] {
            if (QWidget *const message = QApplication::activeModalWidget())
                message->close();
            // With the message closed, a modal widget that is left would be the progress box, and
            // the user couldn't get at the window.
            say(QApplication::activeModalWidget() ? "blocked, " : "saved, ");
        });
    }
    QTimer::singleShot(3000, &application, &QApplication::quit);
    return QApplication::exec();
}

int main(int argc, char **argv)
{
    QApplication application(argc, argv);
    // Compares the characters, since one side is a QByteArray; two plain literals would compare
    // addresses.
    if (argc > 1 && argv[1] == "fails"_ba)
        return fail(application);
    FailedChecksTest test;
    return QTest::qExec(&test, argc, argv);
}

#include "FailedChecksTest.moc"
