#include "client/retail/clinic/ClinicWindow.h"
#include "client/retail/slips/SlipStation.h"
#include "tests/client/retail/OpenTill.h"

#include <QLineEdit>

// A bill is done, and the next one can't begin, because something that it needs is gone.
class NextBillTest : public QObject, OpenTill
{
    Q_OBJECT

    std::unique_ptr<QWidget> made(const QString &screen)
    {
        if (screen == u"clinic")
            return std::make_unique<TFrmClinicDiagnose>(session, ModuleCall{});
        if (screen == u"slips")
            return std::make_unique<TLs_pos_huajia>(
                session, ModuleCall{ .function = u"Ls_pos_huajia813"_s, .caption = {}, .parameter = u"813"_s });
        return std::make_unique<TLs_Pos_Frm>(
            session, ModuleCall{ .function = u"Ls_Pos"_s, .caption = {}, .parameter = u"810"_s });
    }
    void takeCash(const QString &isTaken) // whatever keeps the shop from it
    {
        session.database().runTogether({ { u"set session_replication_role = replica"_s },
            { u"update zhbuzl set iskzf = :taken where kind = 'cash'"_s, { { u"taken"_s, isTaken } } },
            { u"set session_replication_role = origin"_s } });
    }
    static void turnTo(QWidget &window)
    {
        window.show();
        window.activateWindow();
        QVERIFY(QTest::qWaitForWindowActive(&window));
        QTest::qWait(50);
    }
    void sell(const QString &screen)
    {
        scan(u"01020001"_s);
        takeCash(u"否"_s);
        const Answer finishes = screen == u"till" ? Answer(u"收款结帐"_s, u"3, Return, Return, Return"_s) // by bank
                                                  : Answer(u"划价结账"_s);
        Answer prints(u"零售打印提示"_s, u"Esc"_s);
        prints.mustBeAsked = false;
        press(u"F12"_s);
        QTest::qWait(100);
    }
    int done()
    {
        return value(u"select (select count(*) from sold_bills) + (select count(*) from tmp_pos_mast_hj)"_s).toInt();
    }

private slots:
    void cleanup() { takeCash(u"是"_s); }

    void cannotBegin_data()
    {
        QTest::addColumn<QString>("screen");
        for (const QString &screen : { u"till"_s, u"slips"_s, u"clinic"_s })
            QTest::newRow(qPrintable(screen)) << screen;
    }
    // One box says why, and other windows can be used. When it is mended there the next customer's goods come; else the
    // screen can be left.
    void cannotBegin()
    {
        QFETCH(QString, screen);
        const std::unique_ptr<QWidget> window = made(screen);
        turnTo(*window);
        window->setFocus();
        const int before = done();
        for (const bool isMended : { true, false }) {
            {
                const Answer why(u"没有启用“现金”收款方式"_s);
                sell(screen);
            }
            QLineEdit other;
            turnTo(other);
            type(u"12"_s);
            QCOMPARE(other.text(), u"12"_s);
            turnTo(*window);
            if (isMended)
                takeCash(u"是"_s);
        }
        QCOMPARE(done(), before + 2);
        Answer leaves(u"系统退出提示"_s, u"Alt+L"_s);
        leaves.mustBeAsked = screen != u"clinic";
        QVERIFY(window->close());
    }
};

QTEST_MAIN(NextBillTest)
#include "NextBillTest.moc"
