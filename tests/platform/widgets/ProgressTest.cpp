#include "platform/widgets/Progress.h"
#include "platform/widgets/Look.h"
#include "tests/support/TestShop.h"
#include "tests/support/TestUser.h"

#include <QApplication>
#include <QLineEdit>
#include <QPushButton>
#include <QShortcut>
#include <QTest>
#include <QThread>
#include <QTimer>
#include <QVBoxLayout>

using namespace Qt::StringLiterals;

class ProgressTest : public QObject
{
    Q_OBJECT

private slots:
    void initTestCase() { applyLook(*qApp); }
    void loopStopsOnCancel();
    void statementStopsOnCancel();
    void scansArriveAfterTheWait();

private:
    // Presses Esc in the box as soon as it shows.
    static void escapeSoon(int after)
    {
        QTimer::singleShot(after, qApp, [] {
            QWidget *box = QApplication::activeModalWidget();
            QVERIFY(box);
            QTest::keyClick(box, Qt::Key_Return); // a scanner's
            QVERIFY(box->findChild<QPushButton *>()->isEnabled());
            QTest::keyClick(box, Qt::Key_Escape);
        });
    }
};

void ProgressTest::loopStopsOnCancel()
{
    escapeSoon(1000);
    int done = 0;
    const auto work = [&] {
        Progress progress(nullptr, u"正在重算库存..."_s, Progress::CanCancel);
        for (; done < 500; ++done) {
            progress.step(done, 500);
            if (done < 20)
                QVERIFY(!QApplication::activeModalWidget()); // not for short work
            QThread::msleep(10);
        }
    };
    QVERIFY_EXCEPTION_THROWN(work(), Refused);
    QVERIFY(done < 200);
    QVERIFY(!QApplication::activeModalWidget());
}

void ProgressTest::statementStopsOnCancel()
{
    TestShop shop;
    Progress::watch(shop.database());
    escapeSoon(1000);
    QElapsedTimer time;
    time.start();
    QVERIFY_EXCEPTION_THROWN(shop.database().run(u"select pg_sleep(20)"_s), std::exception);
    QVERIFY(time.elapsed() < 5000);
    QVERIFY(!QApplication::activeModalWidget());
    QCOMPARE(shop.database().run(u"select 1 as one"_s).first().integer(u"one"), 1);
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

    QElapsedTimer time;
    time.start();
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
        progress.waitFor([&] { return time.elapsed() > 1700; });
        QCOMPARE(heard, QStringList());
    }
    QTRY_COMPARE(heard, (QStringList{ u"1"_s, u"2"_s, u"3"_s, u"4"_s, u"F12"_s }));
}

QTEST_MAIN(ProgressTest)
#include "ProgressTest.moc"
