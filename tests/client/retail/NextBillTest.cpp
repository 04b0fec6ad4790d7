/*
 * Checks, on the till, the slips and the clinic screen, what happens between one bill and the
 * next: a card scanned while a bill is being finished, and cash being switched off so that no new
 * bill can open. Each test builds its screen by name, drives it with scans and key presses, and
 * reads the result from the database. An Answer stands for an expected dialog and must be in scope
 * while the keys that raise it are handled, hence the narrow blocks. The rows share one session
 * and its tables, so bills are counted against a number taken beforehand.
 */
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
        // Any other name ends up here, so a misspelt one would test the till unnoticed.
        return std::make_unique<TLs_Pos_Frm>(
            session, ModuleCall{ .function = u"Ls_Pos"_s, .caption = {}, .parameter = u"810"_s });
    }
    void takeCash(const QString &isTaken) // whatever keeps the shop from it
    {
        // As a replica the database skips its ordinary triggers and foreign key checks for this
        // update. The setting belongs to the connection and would outlast the call without the
        // last statement.
        session.database().runTogether({ { u"set session_replication_role = replica"_s },
            { u"update zhbuzl set iskzf = :taken where kind = 'cash'"_s, { { u"taken"_s, isTaken } } },
            { u"set session_replication_role = origin"_s } });
    }
    static void turnTo(QWidget &window)
    {
        window.show();
        window.activateWindow();
        // A failure here returns only from this helper: the row is marked as failed, but the
        // caller goes on.
        QVERIFY(QTest::qWaitForWindowActive(&window));
        QTest::qWait(50);
    }
    void sell(const QString &screen)
    {
        scan(u"01020001"_s);
        // The goods are scanned while cash still counts. Switched off now, it lets this bill be
        // finished and stops the one after it.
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
        // The till's bills are counted in the first table, those of the other two screens in the
        // second, so one sum serves all three.
        return value(u"select (select count(*) from sold_bills) + (select count(*) from tmp_pos_mast_hj)"_s).toInt();
    }

private slots:
    // Whoever shows a card while she pays gets it onto her own bill, or onto none.
    void cardAtTheEnd_data()
    {
        QTest::addColumn<QString>("screen");
        QTest::addColumn<QString>("ending");
        QTest::addColumn<QString>("sold");
        QTest::newRow("till") << u"till"_s << u"收款结帐"_s << u"retmast"_s;
        QTest::newRow("slips") << u"slips"_s << u"划价结账"_s << u"tmp_pos_mast_hj"_s;
        QTest::newRow("clinic") << u"clinic"_s << u"划价结账"_s << u"tmp_pos_mast_hj"_s;
    }
    void cardAtTheEnd()
    {
        QFETCH(QString, screen);
        QFETCH(QString, ending);
        QFETCH(QString, sold);
        const bool isTill = screen == u"till", isClinic = screen == u"clinic";
        const QString card = u"6WWW00002"_s, pays = isTill ? u"1, Return, Return, Return"_s : u"Return"_s;
        const std::unique_ptr<QWidget> window = made(screen);
        turnTo(*window);
        window->setFocus();
        // Runs the steps inside the closing dialog. With a late card the print prompt has to come,
        // and the card is scanned while it is open.
        const auto finish = [&](const std::function<void()> &steps, const QString &shownLate = {}) {
            const Answer ends(ending, steps);
            Answer prints(u"零售打印提示"_s, [&] {
                if (!shownLate.isEmpty())
                    scan(shownLate);
                press(u"Esc"_s);
            });
            prints.mustBeAsked = !shownLate.isEmpty();
            press(u"F12"_s);
            QTest::qWait(100);
        };
        const auto show = [&] {
            scan(card);
            QTest::qWait(50);
        };
        press(u"Tab"_s);
        scan(u"01020001"_s);
        if (!isClinic) {
            {
                // The card leads back to the bill for new prices, and nothing is paid yet. The
                // second F12 shows it again and then pays.
                const Answer back(u"要返回单据，用这张卡重新计价吗"_s), anew(u"请问是否刷新"_s), done(u"请核对价格"_s);
                finish(show);
            }
            finish([&] {
                const Answer known(u"已经在本单上"_s);
                show();
                press(pays);
            });
            QCOMPARE(value(u"select max(CardCode) from "_s + sold), card);
            session.database().run(u"delete from tmp_pos_mast_hj"_s);
            scan(u"01020001"_s);
        }
        // Taken after the delete, which would lower the sum.
        const int before = done();
        {
            const Answer tooLate(u"是在上一单收款时扫描的，没有用上"_s);
            finish(
                [&] {
                    const Answer no(
                        isClinic ? u"这里不能再换会员卡"_s : u"要返回单据"_s, isClinic ? u"Return"_s : u"N"_s);
                    show();
                    press(pays);
                },
                card);
        }
        QCOMPARE(done(), before + 1);
        QCOMPARE(value(u"select count(*) from tmp_pos_mast where CardCode <> ''"_s), u"0"_s); // of the next customer
        session.database().run(u"delete from tmp_pos_mast_hj"_s);
        QVERIFY(QTest::qWaitForWindowActive(window.get()));
        Answer leaves(u"系统退出提示"_s, u"Alt+L"_s);
        leaves.mustBeAsked = !isClinic;
        QVERIFY(window->close());
    }

    // Needed after each row, because the last round of cannotBegin leaves cash switched off.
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
        // The mended round must come first: the second sale needs a new bill, and the unmended one
        // shows that the window still closes.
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
        // Both bills were finished, though neither could be followed at once: from 5 it goes to 7.
        QCOMPARE(done(), before + 2);
        Answer leaves(u"系统退出提示"_s, u"Alt+L"_s);
        leaves.mustBeAsked = screen != u"clinic";
        QVERIFY(window->close());
    }
};

QTEST_MAIN(NextBillTest)
#include "NextBillTest.moc"
