#include "platform/widgets/Progress.h"
#include "platform/widgets/Look.h"
#include "tests/support/TestShop.h"

#include <QApplication>
#include <QPushButton>
#include <QTest>
#include <QThread>
#include <QTimer>

using namespace Qt::StringLiterals;

class ProgressTest : public QObject
{
    Q_OBJECT

private slots:
    void initTestCase() { applyLook(*qApp); }
    void loopStopsOnCancel();
    void statementStopsOnCancel();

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

QTEST_MAIN(ProgressTest)
#include "ProgressTest.moc"
