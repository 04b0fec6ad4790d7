/*
 * Checks how colours are derived, how a caption is split into its text and its key, and how tab
 * bars and windows behave once the look is applied. The look is put on the application once,
 * before the first test, so the widgets made later take it from there. The colour and caption
 * tests only call functions, while the last two need widgets on the screen and the event loop.
 */
#include "platform/widgets/Look.h"
#include "platform/widgets/LookPaint.h"

#include <QApplication>
#include <QDialog>
#include <QLabel>
#include <QListWidget>
#include <QSignalSpy>
#include <QTabBar>
#include <QTest>

using namespace Qt::StringLiterals;

class LookTest : public QObject
{
    Q_OBJECT

private slots:
    void initTestCase() { applyLook(*qApp); }
    void coloursOfTheData();
    void keysInCaptions_data();
    void keysInCaptions();
    void crossOnTheActiveTabOnly();
    void windowsBehindAMessage();
};

void LookTest::coloursOfTheData()
{
    QCOMPARE(look::colourOf(15987438), look::panel);
    QVERIFY(!look::colourOf(-16777211).isValid()); // the system's own
    // The same base gives a paler tint for a column than for a row: the blue of yellow rises from
    // 0 to 0xD6 here, but only to 0xBD there.
    QCOMPARE(look::columnTint(Qt::yellow), QColor(0xFF, 0xFF, 0xD6));
    QCOMPARE(look::rowTint(Qt::yellow), QColor(0xFF, 0xFF, 0xBD));
    QCOMPARE(look::textInk(QColor(0, 128, 0)), QColor(0x08, 0x63, 0x0D));
    QCOMPARE(look::textInk(Qt::blue), QColor(0x08, 0x0C, 0xBA));
    QCOMPARE(look::textInk(Qt::red), QColor(0xB5, 0x0C, 0x0D));
    // Pure yellow has a lightness of 127, so it would fail here if it came back unchanged.
    QVERIFY(look::textInk(Qt::yellow).lightness() < 120); // unreadable on white as it stands
}

void LookTest::keysInCaptions_data()
{
    QTest::addColumn<QString>("given");
    QTest::addColumn<QString>("text");
    QTest::addColumn<QString>("key");
    QTest::newRow("mnemonic") << u"保存单据(&S)"_s << u"保存单据"_s << u"(S)"_s;
    QTest::newRow("letter") << u"确定 (O)"_s << u"确定"_s << u"(O)"_s;
    QTest::newRow("function key") << u"计算器(F5)"_s << u"计算器"_s << u"(F5)"_s;
    QTest::newRow("combination") << u"删除单品(Ctrl+Del)"_s << u"删除单品"_s << u"(Ctrl+Del)"_s;
    // Brackets are split off only round a key; these two keep theirs in the text, and the key is
    // empty.
    QTest::newRow("no key") << u"拆零设置(2步)"_s << u"拆零设置(2步)"_s << QString();
    QTest::newRow("a unit") << u"税率(%)"_s << u"税率(%)"_s << QString();
    QTest::newRow("key first") << u"班组\tF1"_s << u"班组"_s << u"F1"_s;
}

void LookTest::keysInCaptions()
{
    QFETCH(QString, given);
    QTEST(captionOf(given).text, "text");
    QTEST(captionOf(given).key, "key");
}

// A click on the place of another tab's cross opens that tab; it must not close it.
void LookTest::crossOnTheActiveTabOnly()
{
    QTabBar bar;
    bar.setTabsClosable(true);
    bar.addTab(u"起始页"_s);
    bar.addTab(u"采购入库单"_s);
    bar.show();
    QSignalSpy closed(&bar, &QTabBar::tabCloseRequested);
    // Tab 0 became current when it was added, so this is the cross of a tab in the background.
    QWidget *cross = bar.tabButton(1, QTabBar::RightSide);
    QTest::mouseClick(cross, Qt::LeftButton);
    QCOMPARE(bar.currentIndex(), 1);
    QCOMPARE(closed.count(), 0);
    QTest::mouseClick(cross, Qt::LeftButton);
    QCOMPARE(closed.count(), 1);
}

// They aren't painted anew, but for the grey of a row that is current.
void LookTest::windowsBehindAMessage()
{
    struct : QObject
    {
        bool eventFilter(QObject *, QEvent *event) override
        {
            count += event->type() == QEvent::Paint ? 1 : 0;
            return false;
        }
        int count = 0;
    } painted;
    QWidget window;
    QLabel caption(u"供货单位"_s, &window);
    QListWidget list(&window);
    list.move(0, 100);
    window.show();
    QVERIFY(QTest::qWaitForWindowActive(&window));
    // Lets paints still due from showing the window happen before the count starts.
    QTest::qWait(1);
    caption.installEventFilter(&painted);
    QDialog message;
    message.show();
    QVERIFY(QTest::qWaitForWindowActive(&message));
    QTest::qWait(1);
    QCOMPARE(painted.count, 0);
    QCOMPARE(list.viewport()->palette().color(QPalette::Inactive, QPalette::Highlight), look::currentAway);
}

QTEST_MAIN(LookTest)
#include "LookTest.moc"
