/*
 * Breaks a till's work off at chosen moments and checks that books, stock and screen still agree
 * afterwards. Two means are used: a trigger in the database, which sleeps or ends its own
 * connection while a sale is being written, and a FarTill, whose line drops an answer or goes dead
 * after one. For the first, the program also starts itself as a second till that is killed. The
 * tests on a line arm it, work until the message comes, mend it where it was cut, and go on as the
 * cashier would.
 */
#include "client/retail/clinic/ClinicWindow.h"
#include "client/retail/clinic/MedicalRecords.h"
#include "client/retail/refunds/Refunds.h"
#include "client/retail/slips/SlipStation.h"
#include "tests/client/retail/FarTill.h"

#include <QProcess>
#include <csignal>

namespace {

const QString article = u"01020001"_s;

// Sells one article and dies as soon as the server takes long, at the latest when the next bill is open.
int sellAndDie(const QStringList &arguments)
{
    // The arguments are those that killed() passes: sell, host, database and folder, after the
    // program's own name at 0.
    Database database({ .host = arguments.at(2), .database = arguments.at(3), .user = u"shop"_s, .password = {} });
    AtTheTill cashier(database, arguments.at(4));
    cashier.open();
    cashier.scan(article);
    // Waiting goes on below 600 ms; from then on the process kills itself, so no destructor runs
    // and the client tidies nothing up. The trigger's pg_sleep(1) is longer than that, so death
    // comes while the server is still busy.
    database.whileWaiting = [](int milliseconds) { return milliseconds < 600 || raise(SIGKILL) == 0; };
    cashier.payCash();
    return raise(SIGKILL);
}

} // namespace

// The whole sale is in the books, or nothing of it, wherever it ends.
class InterruptedSaleTest : public QObject, OpenTill
{
    Q_OBJECT

    void addSteps()
    {
        QTest::addColumn<QString>("place"); // what the server is doing then
        QTest::newRow("tenders written") << u"after update on tmp_pos_jels"_s;
        QTest::newRow("bill submitted") << u"after insert on pos_mast"_s;
        QTest::newRow("goods taken") << u"after insert on splsk"_s;
        QTest::newRow("stock posted") << u"after insert on retmast"_s;
    }
    // What happens there, once, from now on.
    void interrupt(const QString &place, const QString &how)
    {
        // A deferred constraint trigger runs at the commit, when the rows of the sale are written,
        // so "commit" stands for that last moment. Other places are pasted into the statement as
        // they are.
        const QString kind = place.startsWith(u"commit")
            ? u"constraint trigger interruption after insert on retmast deferrable initially deferred"_s
            : u"trigger interruption "_s + place;
        // perform runs the given call and drops its result. The row goes on unchanged, so a
        // trigger that only sleeps doesn't alter the sale.
        shop.database().run(u"create or replace function interrupt() returns trigger language plpgsql as "
                            "$$ begin perform %1; return new; end $$"_s.arg(how));
        shop.database().run(u"create %1 for each row execute function interrupt()"_s.arg(kind));
    }
    void calm(const QString &place)
    {
        // A trigger belongs to a table, so the table is found again from the place: "after insert
        // on splsk" gives splsk. Until this has run, the next sale would be interrupted there as
        // well.
        shop.database().run(u"drop trigger interruption on "_s
            + (place.startsWith(u"commit") ? u"retmast"_s : place.section(u' ', -1)));
    }

private slots:
    void initTestCase()
    {
        setUp(u"业务控制"_s, u"打印小票"_s, u"否"_s);
        mayReturn();
    }

    void killed_data()
    {
        QTest::addColumn<QString>("place");
        QTest::newRow("checkout opened") << u"after update on tmp_pos_mast"_s;
        QTest::newRow("paying") << u"after insert on splsk"_s;
        QTest::newRow("committing") << u"commit"_s;
        QTest::newRow("done") << u"after insert on mchk"_s; // nothing takes long
    }
    void killed()
    {
        QFETCH(QString, place);
        const bool isSold = !place.endsWith(u"tmp_pos_mast"); // the server finishes by itself
        const QString shifts = u"select sum(sshje) from retskyls"_s;
        const double before = stock(article), cash = book(u"现金"_s), taken = number(shifts);
        till.reset();
        interrupt(place, u"pg_sleep(1)"_s);
        QProcess other;
        // Starts this same program; main() sees "sell" and runs sellAndDie() instead of the tests.
        // It has to be another process, since SIGKILL would end the tests, too.
        other.start(QCoreApplication::applicationFilePath(),
            { u"sell"_s, shop.connection().host, shop.connection().database, folder.path() });
        QVERIFY(other.waitForFinished());
        // A kill by signal counts as a crash exit. Had the other till ended in an ordinary way,
        // the checks below would say nothing about a sale that was broken off.
        QVERIFY2(other.exitStatus() == QProcess::CrashExit, other.readAllStandardError());
        QTest::qWait(1000); // nobody begins another shift in the same second

        // What the next start has to say: the payment went through, with 16.80 received, or one
        // article for 16.80 is still unpaid. It stands before open(), which brings the message up.
        const Answer told(isSold ? u"已经收款成功：实收 16.80 元"_s : u"还没有收款：1 种商品，共 16.80 元"_s);
        open();
        QTest::qWait(20);
        calm(place);
        const QString noted = u"select count(*) from S_Logs where RunModuleName = '中断未收款' and UserName = '%1' "
                              "and UserOperation like '% 1 共 16.80 元'"_s.arg(session.user().name);
        QTRY_COMPARE(value(noted), u"1"_s); // only of the first of these sales, once
        QCOMPARE(stock(article), before - isSold);
        QCOMPARE(book(u"现金"_s), cash + (isSold ? 16.8 : 0));
        QCOMPARE(number(shifts), taken + (isSold ? 16.8 : 0)); // of the shift that it has ended
        QCOMPARE(faults(), QString());
    }

    // The cashier is told, presses 确定 again, and the bill is sold once.
    void disconnected_data() { addSteps(); }
    // The server ends its own connection inside the sale's transaction, which rolls back. The
    // stock is therefore the same at the first check, and the second confirmation has to sell the
    // whole bill anew.
    void disconnected()
    {
        QFETCH(QString, place);
        open();
        const double before = stock(article);
        scan(article);
        interrupt(place, u"pg_terminate_backend(pg_backend_pid())"_s);
        {
            const Answer checkout(u"收款结帐"_s, [&] {
                {
                    const Answer lost(u"连接已断开"_s);
                    press(u"1, Return, Return, Return"_s);
                    QTest::qWait(20);
                }
                // Without this the second try would be ended by the same trigger.
                calm(place);
                QCOMPARE(stock(article), before);
                press(u"Return"_s);
            });
            press(u"F12"_s);
        }
        QCOMPARE(stock(article), before - 1);
        QCOMPARE(faults(), QString());
    }

    // The server has done it, but nobody hears of it. His goods are put aside, taken up and sold once, and the next
    // customer pays for his own.
    void answerLost_data()
    {
        QTest::addColumn<QString>("told");
        QTest::newRow("suspend_bill") << u"连接已断开"_s;
        QTest::newRow("SBP_ls_GuaZhang") << u"连接已断开"_s;
        QTest::newRow("pay_bill") << QString(); // the till asks again by itself
        QTest::newRow("SBP_ls_rq_InitializeNextBill") << u"请不要重复收款"_s;
    }
    // lose() drops one answer and the connection with it, but the line takes a new one at once, so
    // the till can ask again without mend(). The steps are the same for each row; only the call
    // whose answer is lost differs.
    void answerLost()
    {
        till.reset();
        const FarTill far(shop.connection(), folder.path());
        AtTheTill &cashier = *far.cashier;
        const double before = stock(article), cash = book(u"现金"_s);
        cashier.scan(article);
        // The row's name is the text that the line looks for in the questions, so a row can't be
        // renamed freely.
        far.line->lose(QTest::currentDataTag());
        {
            QFETCH(QString, told);
            std::optional<Answer> lost;
            if (!told.isEmpty())
                lost.emplace(told);
            {
                const Answer remark(u"零售挂账备注"_s);
                press(u"F10"_s);
                QTest::qWait(20);
            }
            {
                const Answer list(u"零售挂账单提取"_s, [] {
                    press(u"Return"_s);
                    QTest::qWait(20);
                    if (QApplication::activeModalWidget()) // she tries again
                        press(u"Return"_s);
                });
                press(u"F10"_s);
            }
            cashier.payCash();
            QTest::qWait(20);
        }
        // Proves that the call was really made and its answer dropped; otherwise the row would
        // pass without testing anything.
        QVERIFY(far.line->hasLost());
        QCOMPARE(cashier.till->lines().totals().count, 0);
        cashier.scan(u"01020003"_s);
        cashier.payCash();
        QCOMPARE(stock(article), before - 1);
        // 16.8 for the first bill and 6.8 for the second, 23.6 together: a payment made twice or
        // goods carried over would show here.
        QCOMPARE(book(u"现金"_s), cash + 16.8 + 6.8);
        QCOMPARE(value(u"select count(*) from gz_pos_mast"_s), u"0"_s);
        QCOMPARE(faults(), QString());
    }

    // The server goes when it has answered. The next customer's goods don't come onto the bill that is paid.
    void cutAfterPayment()
    {
        till.reset();
        const FarTill far(shop.connection(), folder.path());
        AtTheTill &cashier = *far.cashier;
        const double before = stock(article), cash = book(u"现金"_s);
        cashier.scan(article);
        // Unlike lose(), this lets the answer through and then refuses new connections until
        // mend(). The till knows that the bill is paid, but can't ask for anything more.
        far.line->cutAfter("pay_bill");
        {
            const Answer lost(u"请不要重复收款"_s);
            cashier.payCash();
            QTest::qWait(100);
        }
        {
            const Answer away(u"不能连接数据库服务器"_s);
            cashier.scan(u"01020003"_s);
            QTest::qWait(50);
        }
        far.line->mend();
        {
            const Answer more(u"还要再录一件吗"_s); // no, it is the same one
            cashier.scan(u"01020003"_s);
            QTest::qWait(100);
        }
        QCOMPARE(cashier.till->lines().totals().quantity, 1.0);
        cashier.payCash();
        QCOMPARE(stock(article), before - 1);
        QCOMPARE(book(u"现金"_s), cash + 16.8 + 6.8);
        QCOMPARE(faults(), QString());
    }

    // The same where slips are priced: each customer gets his own.
    void cutAfterSlip_data()
    {
        QTest::addColumn<bool>("isHeard");
        QTest::newRow("heard") << true;
        QTest::newRow("not heard, and left with Esc") << false;
    }
    void cutAfterSlip()
    {
        QFETCH(bool, isHeard);
        shop.database().run(u"delete from tmp_pos_mast_hj"_s);
        till.reset();
        const FarTill far(shop.connection(), folder.path());
        far.cashier->till.reset();
        TLs_pos_huajia station(far.cashier->session,
            ModuleCall{ .function = u"Ls_pos_huajia813"_s, .caption = {}, .parameter = u"813"_s });
        station.show();
        QVERIFY(QTest::qWaitForWindowActive(&station));
        station.setFocus();
        const auto handOver = [&](const QString &code) {
            scan(code);
            const Answer handsOver(u"划价结账"_s, [] {
                press(u"Return"_s);
                QTest::qWait(20);
                if (QApplication::activeModalWidget())
                    press(u"Esc"_s);
            });
            press(u"F12"_s);
            QTest::qWait(100);
        };
        Answer prints(u"零售打印提示"_s, u"Esc"_s);
        prints.isForAll = true;
        isHeard ? far.line->cutAfter("hand_over_slip") : far.line->lose("hand_over_slip");
        {
            const Answer lost(isHeard ? u"请不要重复收款"_s : u"连接已断开"_s);
            handOver(article);
        }
        // Changes nothing in the row "not heard", where the line was never cut.
        far.line->mend();
        handOver(u"01020003"_s);
        // Two slips of 16.8 and 6.8 in the order of their lshh. Goods left over from the first
        // customer would give 23.6 in the second.
        QCOMPARE(value(u"select string_agg(sshje::text, ' ' order by lshh) from tmp_pos_mast_hj"_s), u"16.8 6.8"_s);
    }

    // In the clinic each patient has his own case, too.
    void cutAfterPrescription()
    {
        shop.database().run(u"delete from tmp_pos_mast_hj"_s);
        till.reset();
        const FarTill far(shop.connection(), folder.path());
        far.cashier->till.reset();
        TFrmClinicDiagnose clinic(far.cashier->session, ModuleCall{});
        clinic.show();
        QVERIFY(QTest::qWaitForWindowActive(&clinic));
        Answer prints(u"零售打印提示"_s, u"Esc"_s);
        prints.isForAll = true;
        const auto prescribe = [&](const QString &card, const QString &code) {
            clinic.setFocus();
            // Selects the card already in the field, so that the second patient's replaces it.
            press(u"Ctrl+A"_s);
            type(card);
            press(u"Return"_s);
            scan(code);
            const Answer handsOver(u"划价结账"_s);
            press(u"F12"_s);
            QTest::qWait(100);
        };
        far.line->cutAfter("hand_over_slip");
        {
            const Answer lost(u"请不要重复收款"_s);
            prescribe(u"6WWW00001"_s, u"01020011"_s);
        }
        far.line->mend();
        prescribe(u"6WWW00002"_s, u"01020003"_s);
        // The text runs together: card 6WWW00001 with 12, card 6WWW00002 with 6.5, and then 2 for
        // the number of different chfdjbh. A shared case would end in 1.
        QCOMPARE(
            value(
                u"select string_agg(CardCode || sshje, ' ' order by lshh) || count(distinct chfdjbh) from tmp_pos_mast_hj"_s),
            u"6WWW0000112 6WWW000026.52"_s);
    }

    // It goes when a member's bill that was put aside has come back. His goods are there, and what is scanned follows
    // them.
    void cutAfterTakingUp_data()
    {
        QTest::addColumn<bool>("isHeard");
        QTest::newRow("heard") << true;
        QTest::newRow("not heard, and the list left with Esc") << false;
    }
    void cutAfterTakingUp()
    {
        QFETCH(bool, isHeard);
        till.reset();
        const FarTill far(shop.connection(), folder.path());
        press(u"F3"_s);
        far.cashier->scan(u"6WWW00001"_s);
        far.cashier->scan(u"01020002"_s);
        {
            const Answer remark(u"零售挂账备注"_s);
            press(u"F10"_s);
            QTest::qWait(20);
        }
        // Armed only now, when the bill has been put aside, so that the loss falls on taking it up
        // again: the second F10, with no goods on the screen, opens the list.
        isHeard ? far.line->cutAfter("SBP_ls_GuaZhang") : far.line->lose("SBP_ls_GuaZhang");
        {
            // This serves both rows, since it is part of 连接已断开 and of 不能连接数据库服务器.
            const Answer lost(u"连接"_s);
            const Answer list(u"零售挂账单提取"_s, [] {
                press(u"Return"_s);
                QTest::qWait(50);
                press(u"Esc"_s);
            });
            press(u"F10"_s);
            QTest::qWait(50);
        }
        far.line->mend();
        far.cashier->scan(u"01020003"_s);
        // The line that came back and the new one. A count of 1 would mean that the goods of the
        // bill were lost, or that it was started anew.
        QCOMPARE(far.cashier->till->lines().totals().count, 2);
        far.cashier->payCash();
        QCOMPARE(value(u"select CardCode from retmast order by lshh desc limit 1"_s), u"6WWW00001"_s);
    }

    // Nobody can ask then what a code is. It is no quantity and no price. She is told to scan it again, or it waits
    // until the number before it is stored.
    void scannedWhileAway_data()
    {
        QTest::addColumn<QString>("where");
        QTest::addColumn<QString>("sold");
        // Neither of the two codes scanned in between is stored here. The last price is left out,
        // as the comparison only looks at the beginning.
        const QString others = u"01020003 1 6.8, 01020009 1"_s;
        QTest::newRow("where goods are typed") << QString() << others;
        QTest::newRow("quantity") << u"Up"_s << others;
        QTest::newRow("price") << u"Up, Tab"_s << others;
        QTest::newRow("quantity, after a number")
            << u"Up, 2"_s << u"01020001 1 16.8, 01020002 1 18.9, 01020003 2 6.8, 01020009 1"_s;
    }
    // The first scan is stored and heard, and the line goes dead after it. The keys in where then
    // move to a field, and two codes arrive while nobody can look them up.
    void scannedWhileAway()
    {
        QFETCH(QString, where);
        QFETCH(QString, sold);
        till.reset();
        const FarTill far(shop.connection(), folder.path());
        AtTheTill &cashier = *far.cashier;
        far.line->cutAfter("write_till_lines");
        cashier.scan(u"01020003"_s);
        QTest::qWait(20);
        press(where);
        for (const QString &code : { u"6999006001361"_s, u"01020002"_s }) {
            // Only the row with a number typed ahead waits. There the 2 becomes the quantity of
            // 01020003 once the server is back, and the two codes follow as 01020001 and 01020002.
            const bool waits = where.endsWith(u'2');
            const Answer lost(waits ? u"不能连接数据库服务器"_s : u"商品 %1 没有录入，请重新扫描"_s.arg(code));
            cashier.scan(code);
            QTest::qWait(100);
            QCOMPARE(cashier.till->findChild<QLabel *>(u"hint"_s)->text().contains(u"连不上服务器"), waits);
        }
        far.line->mend();
        cashier.scan(u"01020009"_s);
        QTRY_VERIFY(value(u"select string_agg(concat_ws(' ', spbh, shl, dj), ', ' order by spbh) from tmp_pos_mxls "
                          "where lshh = '%1' and spid <> ''"_s.arg(cashier.till->head().serial()))
                        .startsWith(sold));
        cashier.till->lines().removeAll();
    }

    // Nobody hears that an article is on the bill. He pays for one, also when the cashier scans it once more.
    void lineLost()
    {
        till.reset();
        const FarTill far(shop.connection(), folder.path());
        far.line->lose("write_till_lines");
        {
            const Answer lost(u"商品 %1 会自动录入，不用重新扫描"_s.arg(article));
            far.cashier->scan(article);
            QTest::qWait(20);
        }
        const Answer again(u"还要再录一件吗？"_s);
        far.cashier->scan(article);
        QTest::qWait(20);
        // One is on the bill though the article was scanned twice: the till has to find out that
        // the server had stored the first.
        QCOMPARE(far.cashier->till->lines().totals().quantity, 1);
        far.cashier->till->lines().removeAll();
    }

    // One of three comes back, and the server goes. Pressed again, the same money doesn't go out twice.
    void cutAfterRefund()
    {
        till.reset();
        const FarTill far(shop.connection(), folder.path());
        far.cashier->scan(article);
        press(u"Up, 3, Return"_s);
        far.cashier->payCash();
        far.cashier->till.reset();
        TFrmLs_pos_refund window(far.cashier->session);
        window.show();
        QVERIFY(QTest::qWaitForWindowActive(&window));
        window.setFocus();
        const double cash = book(u"现金"_s);
        type(value(u"select right(xiaoph, 4) from retmast where djlx = '810' order by lshh desc limit 1"_s));
        press(u"Return"_s);
        {
            const Answer lines(u"零售退货选择"_s, u"Space, Return"_s);
            press(u"Return"_s);
        }
        press(u"F2, 1, Return"_s);
        far.line->cutAfter("pay_bill");
        {
            const Answer checkout(u"收款结帐"_s, u"1, Return, Return, Return"_s), lost(u"请不要重复收款或退款"_s);
            press(u"Alt+R"_s);
            QTest::qWait(50);
        }
        far.line->mend();
        press(u"Alt+R"_s);
        // Two presses, one refund of 16.8; paid out twice it would be 33.6. The third press below
        // finds no goods left.
        QCOMPARE(book(u"现金"_s), cash - 16.8);
        const Answer nothing(u"没有商品需要结账"_s);
        press(u"Alt+R"_s);
        QTest::qWait(20);
    }

    // She is told once, not again and again: the goods are on the screen, and she sees them.
    void away()
    {
        till.reset();
        const FarTill far(shop.connection(), folder.path());
        far.line->cutAfter("write_till_lines");
        far.cashier->scan(article);
        {
            const Answer lost(u"数据库服务器"_s);
            // Typed while the server is away: the till keeps the 2 and passes it on when the
            // server is back, which makes the payment 2 * 16.8 = 33.6.
            press(u"Up, 2, Return"_s);
            QTest::qWait(100);
        }
        far.line->mend();
        far.cashier->payCash();
        QCOMPARE(number(u"select sshje from retmast order by lshh desc limit 1"_s), 33.6);
    }

    // The server has made several lines of the five, and nobody hears of it. He pays for five, and his gift stays one.
    void quantityLost()
    {
        const QString promoted = u"01020003"_s;
        shop.database().run(
            u"insert into cuxfahz (cxfabh, cxfamch, youxj) values ('CX3', '促销', 3) on conflict do nothing"_s);
        // With cxshl 2 and zengpshl 1, two pieces bring one more as a gift, so the two scans below
        // make three.
        shop.database().run(uR"(
            insert into cuxfamx (cxfabh, plh, youxj, cxksrq, cxkssj, cxjsrq, cxjssj, spid, spbh, spmch, cxjg, cxshl, zengpshl, cxje, cxkoul)
            select 'CX3', 1, 3, '2000-01-01', '00:00:00', '2099-12-31', '23:59:59', spid, spbh, spmch, lshj, 2, 1, 0, 100
            from spkfk where spbh = '%1')"_s.arg(promoted));
        setUp(u"启用商品促销"_s, u"是"_s);
        // With no more than 2 in a batch, five need several lines, such as 2 + 2 + 1, and the lost
        // answer covers all of them.
        makeBatchesSmall(article, 2);
        till.reset();
        const FarTill far(shop.connection(), folder.path());
        AtTheTill &cashier = *far.cashier;
        const double before = stock(article), others = stock(promoted);
        cashier.scan(promoted);
        cashier.scan(promoted);
        cashier.scan(article);
        // 2 promoted, 1 gift and 1 of the other article.
        QCOMPARE(cashier.till->lines().totals().quantity, 4.0);
        far.line->lose("write_till_lines");
        {
            const Answer lost(u"连接已断开"_s);
            press(u"Up, 5, Return"_s);
            QTest::qWait(20);
        }
        QVERIFY(far.line->hasLost());
        cashier.scan(u"01020009"_s);
        // 5 of the article, the 3 promoted with their gift still single, and 1 just scanned: 9. A
        // quantity added on top of the lines already stored, or a second gift, would make it more.
        QCOMPARE(cashier.till->lines().totals().quantity, 5.0 + 3 + 1);
        cashier.payCash();
        QCOMPARE(stock(article), before - 5);
        QCOMPARE(stock(promoted), others - 3);
        QCOMPARE(faults(), QString());
        shop.database().run(u"delete from cuxfamx"_s);
    }

    // Nobody hears that there are three. Then he wants two.
    void dosesLost()
    {
        till.reset();
        const FarTill far(shop.connection(), folder.path());
        const auto take = [](const QString &doses) {
            const Answer copies(u"填写购买份数"_s, [&doses] {
                press(u"Ctrl+A"_s);
                type(doses);
                press(u"Return"_s);
            });
            press(u"Ctrl+F5"_s);
            QTest::qWait(20);
        };
        far.cashier->scan(article);
        far.line->lose("SBP_ls_rq_copys");
        {
            const Answer lost(u"连接已断开"_s);
            take(u"3"_s);
        }
        take(u"2"_s);
        // The 2 replaces the 3 that the server already has: multiplied on top of it, the quantity
        // would be 6.
        QCOMPARE(far.cashier->till->lines().totals().quantity, 2.0);
        far.cashier->payCash();
        QCOMPARE(number(u"select copys from retmast order by lshh desc limit 1"_s), 2.0);

        far.cashier->scan(article);
        far.line->lose("SBP_ls_rq_copys");
        {
            const Answer lost(u"连接已断开"_s);
            take(u"3"_s);
        }
        {
            const Answer remark(u"零售挂账备注"_s);
            press(u"F10"_s);
            QTest::qWait(20);
        }
        far.cashier->scan(article); // the next customer wants one
        far.cashier->payCash();
        // The number of doses belongs to the bill: the 3 go aside with the first customer's goods
        // and don't stay for the next.
        QCOMPARE(number(u"select copys from retmast order by lshh desc limit 1"_s), 1.0);
    }

    // Nobody hears that a record is kept. Corrected and kept again it is one, but the next patient's is another.
    void medicalRecordLost_data()
    {
        QTest::addColumn<QString>("card");
        QTest::addColumn<QString>("kept");
        QTest::newRow("corrected") << u"1301"_s << u"1301 cough"_s;
        // 1301 keeps an empty beizhu, hence the space before the comma.
        QTest::newRow("the next patient") << u"1302"_s << u"1301 , 1302 cough"_s;
    }
    void medicalRecordLost()
    {
        QFETCH(QString, card);
        QFETCH(QString, kept);
        shop.database().runScript("delete from binglimxls; delete from lscard where cardid in ('1301', '1302');"
                                  "insert into lscard (cardid, kkhcode, isdj) values ('1301', '1301', '否'), "
                                  "('1302', '1302', '否')");
        till.reset();
        const FarTill far(shop.connection(), folder.path());
        TBingLi_gl_Frm window(far.cashier->session);
        window.show();
        QVERIFY(QTest::qWaitForWindowActive(&window));
        window.setFocus();
        type(u"1301"_s);
        // The text needn't be a function: the line looks for it anywhere in the question, here in
        // the statement itself.
        far.line->lose("insert into binglimxls");
        {
            const Answer lost(u"连接已断开"_s);
            press(u"Alt+A"_s);
        }
        if (card != u"1301") {
            window.setFocus();
            press(u"Ctrl+A"_s);
            type(card);
        }
        window.findChild<QWidget *>(u"beizhu"_s)->setFocus();
        type(u"cough"_s);
        const Answer done(u"保存成功"_s);
        press(u"Alt+A"_s);
        QCOMPARE(value(u"select string_agg(cardid || ' ' || beizhu, ', ' order by cardid) from binglimxls"_s), kept);
    }

    // The till has the prescription, but not its goods. It is taken once more, and filled as the doctor wants it by
    // now.
    void prescriptionLost_data()
    {
        QTest::addColumn<QString>("lastAnswer");
        QTest::newRow("not heard") << QString();
        QTest::newRow("before its goods") << u"take_prescription"_s;
        QTest::newRow("before they are stored") << u"select spid, sum(shl)"_s;
    }
    void prescriptionLost()
    {
        QFETCH(QString, lastAnswer);
        shop.database().run(u"delete from GSP_ChuFang_hz"_s);
        shop.database().run(u"delete from GSP_ChuFang_mx"_s);
        shop.database().run(u"insert into GSP_ChuFang_hz (djbh, rq) values ('CFD1', '2026-12-31')"_s);
        shop.database().run(u"insert into GSP_ChuFang_mx (djbh, dj_sn, spid, shl, hshj) "
                            "select 'CFD1', 1, spid, 2, lshj from spkfk where spbh = '01010001'"_s);
        till.reset();
        const FarTill far(shop.connection(), folder.path());
        const auto fill = [] {
            const Answer list(u"处方药录入"_s, [] {
                press(u"Return"_s);
                QTest::qWait(20);
                if (QApplication::activeModalWidget())
                    press(u"Esc"_s);
            });
            press(u"Ctrl+L"_s);
            QTest::qWait(20);
        };
        // The first row drops the answer itself. The others hear it and fail at the next step, as
        // new connections are refused until mend().
        lastAnswer.isEmpty() ? far.line->lose("take_prescription") : far.line->cutAfter(lastAnswer.toUtf8());
        {
            const Answer lost(u"连接"_s);
            fill();
        }
        far.line->mend();
        // A prescription taken by halves leaves no goods on the bill, so that filling it again
        // gives 2 and not 4.
        QCOMPARE(far.cashier->till->lines().totals().count, 0);
        fill();
        QCOMPARE(far.cashier->till->lines().totals().quantity, 2.0);
        // The doctor lowers it from 2 to 1 after it was taken. The checkout has to notice, and
        // goes through when the quantity is brought down to 1.
        shop.database().run(u"update GSP_ChuFang_mx set shl = 1"_s);
        {
            const Answer corrected(u"处方单 CFD1 里没有这么多"_s);
            press(u"F12"_s);
            QTest::qWait(20);
        }
        press(u"Up, 1, Return"_s);
        far.cashier->payCash();
        QCOMPARE(value(u"select is_zx from GSP_ChuFang_hz"_s), u"是"_s);
    }
};

int main(int argc, char **argv)
{
    QApplication application(argc, argv);
    // killed() starts the program this way. The check comes after the QApplication, which the
    // second till needs for its windows, too.
    if (application.arguments().value(1) == u"sell")
        return sellAndDie(application.arguments());
    InterruptedSaleTest test;
    return QTest::qExec(&test, argc, argv);
}
#include "InterruptedSaleTest.moc"
