/*
 * Settles what customers owe and invoices it, partly with real keys in the windows, partly through
 * the database as a colleague would. Most slots post their own sales with sell(), pick them in a
 * tally, save, and compare the open amounts with hand-reckoned sums; faults() then shows whether
 * the books still agree with each other. They share one database and customer, so a slot looks at
 * its own document numbers or at differences. The rows of an unfinished settlement lie in tmp_
 * tables under a clientid; 'PC9' is the colleague, whose rows must stay apart from the window's.
 */
#include "client/finance/Settlement.h"
#include "client/chooser/Chooser.h"
#include "client/chooser/HeadsAndLines.h"
#include "client/documents/Redisplay.h"
#include "client/finance/Finance.h"
#include "client/query/DefinedQuery.h"
#include "client/query/QueryWindow.h"
#include "client/worksheet/SideList.h"
#include "platform/widgets/Grid.h"
#include "tests/client/worksheet/OpenSheets.h"

#include <QAbstractItemView>
#include <QCheckBox>
#include <QElapsedTimer>
#include <QFile>
#include <QLabel>
#include <QPushButton>

// What customers owe is settled, with real keys.
class SettlementTest : public QObject
{
    Q_OBJECT

private:
    OpenSheets shop{ registerFinance };
    // Two keys of the same customer: the first is used in SQL, the second is what gets typed into
    // the windows. Both are set in initTestCase().
    QString customer, code; // dwbh, danwbh

    QString value(const QString &sql) { return shop.value(sql); }
    QString sell(int quantity, const QString &salesman = u"孙悦"_s)
    {
        // Each piece costs 20, so sell(10) is a document of 200. The result is its number.
        // QString::arg() fills the lowest place number that is left, whatever the order in the
        // text: the customer goes to %1, then the quantity to %2 and the salesman to %3.
        return value(uR"(select save('220', jsonb_build_object('dwbh', '%1', 'ywy', '%3'), jsonb_build_array(
            jsonb_build_object('spid', 'SPH00000001', 'shl', %2, 'hshj', 20, 'hw', 'HWI00000001'))))"_s.arg(customer)
                         .arg(quantity)
                         .arg(salesman));
    }
    template <class Window> std::unique_ptr<Window> open(const QString &module, const QString &type)
    {
        // The cast isn't checked: the caller has to name a class that the module really makes, or
        // a base of it.
        std::unique_ptr<Window> window(static_cast<Window *>(
            shop.modules.find(module)->make(shop.session, { .function = {}, .caption = {}, .parameter = type })));
        window->resize(1170, 603);
        window->show();
        // QVERIFY returns without a value, which a function with a result can't do, hence the
        // lambda. If it fails, the test is marked as failed but the window is still returned.
        [&] { QVERIFY(QTest::qWaitForWindowActive(window.get())); }();
        window->setFocus();
        return window;
    }
    // A colleague settles so much of a document, as her window does.
    QString settleElsewhere(const QString &number, double amount, const QString &book = u"102"_s)
    {
        Database &database = shop.shop.database();
        const Values known{ { u"number"_s, number }, { u"amount"_s, amount }, { u"book"_s, book } };
        // All that the customer has open is offered to PC9 first; the next statement ticks one
        // document and gives it the amount, and spread_settlement() divides that among its lines.
        // The order matters, as each step works on the rows of the one before.
        database.run(u"select offer_to_settle('PC9', 'XSJ', (select dwbh from cwk where djbh = :number))"_s, known);
        database.run(
            u"update tmp_dj_jsmx set jieqing = 1, cysyfk = :amount, sjsz = :amount where clientid = 'PC9' and djbh = :number"_s,
            known);
        database.run(u"select spread_settlement('PC9', 'XSJ草')"_s);
        // The book is given by the number people know, while the row needs its internal key, which
        // zhbuzl supplies.
        database.run(
            u"update tmp_jsmxk set jsfsid = z.jsfsid from zhbuzl z where clientid = 'PC9' and z.jsfsbh = :book"_s,
            known);
        const QString settlement = value(u"select djbh_new from SBP_js_dj('240', 'XSJ', clientid => 'PC9')"_s);
        // Clears PC9's payment rows, so that the next call begins without those of this one.
        database.run(u"delete from tmp_jsmxk where clientid = 'PC9'"_s);
        return settlement;
    }
    QString takeBack(const QString &sale, int quantity)
    {
        // The goods come back with a reference to the first line of the sale and to its GuidPiCi,
        // so they return as the same batch. takeBack(sale, 2) is worth 2 * 20 = 40 less. The first
        // arg() fills %1 and %2 at once, the second %3.
        return value(uR"(select save('223', jsonb_build_object('dwbh', '%1'), jsonb_build_array(
            jsonb_build_object('spid', 'SPH00000001', 'shl', %3, 'hshj', 20, 'hw', 'HWI00000001', 'xgdjbh', '%2', 'recnum', 1,
                               'guidpici', (select GuidPiCi from ywmxk where djbh = '%2' and dj_sn = 1)))))"_s
                         .arg(customer, sale)
                         .arg(quantity));
    }
    // The template of a new shop asks for nothing that it doesn't get.
    static void readPrint(const QString &name)
    {
        QWidget *const preview = QApplication::activeModalWidget();
        picture(preview, name);
        for (const QLabel *const label : preview->findChildren<QLabel *>())
            QVERIFY2(!label->text().contains(u"没有这个字段或变量"), qPrintable(label->text()));
        press(u"Escape"_s);
    }
    // What broken() finds wrong in the books, in one text. Without faults the aggregate is null
    // and the text empty, which is what the slots compare it with.
    QString faults() { return value(u"select string_agg(fault::text, '; ') from broken() fault"_s); }

private slots:
    void initTestCase()
    {
        shop.shop.loadInvariants();
        QFile documents(TestShop::checkout(u"tests/database/posting/documents.sql"_s));
        QVERIFY(documents.open(QIODevice::ReadOnly));
        shop.shop.database().runScript(documents.readAll());
        // The lowest key but one fixed partner; thousands() takes the highest, so that its mass of
        // documents stays away from this customer.
        const Rows partner = shop.shop.database().run(
            u"update mchk set xsxde = 0 where dwbh = (select min(dwbh) from mchk where dwbh <> 'DWI00010000') returning *"_s);
        customer = partner.first().text(u"dwbh");
        code = partner.first().text(u"danwbh");
        // Goods for the sales to come: 1000 pieces of the article that sell() uses, at the same
        // hw.
        value(uR"(select save('120', jsonb_build_object('dwbh', '%1', 'hw', 'HWI00000001'), jsonb_build_array(
            jsonb_build_object('spid', 'SPH00000001', 'shl', 1000, 'hshj', 10, 'hw', 'HWI00000001'))))"_s.arg(
            customer));
    }

    // One document whole, of another one a part; then all of it is taken back.
    void byDocuments()
    {
        // 10 * 20 = 200 and 5 * 20 = 100.
        const QString whole = sell(10), part = sell(5);
        const auto window = open<Tdj_xsjsd_frm>(u"dj_xsjsd_frm"_s, u"240"_s);
        type(code);
        press(u"Return"_s);
        {
            const Answer tallied(u"请填写结算金额"_s, [] {
                // Ticks both documents; the cursor then stands on the second one, two columns
                // right of its amount, where 40 replaces the 100. The settlement is 200 + 40 =
                // 240.
                press(u"Space, Down, Space"_s);
                press(u"Left, Left"_s);
                type(u"40"_s);
                press(u"Return"_s);
                picture(QApplication::activeModalWidget(), u"settlement-tally"_s);
                press(u"Alt+Z"_s);
                QTest::qWait(150);
            });
            // F7 tallies by documents, F8 by the lines of one and F9 by salesperson; the other
            // slots use those.
            press(u"F7"_s);
        }
        // The book that the money goes to, by its number.
        type(u"102"_s);
        press(u"Return"_s);
        picture(window.get(), u"settlement"_s);
        // After saving, the window asks what comes next. The preview leaves that dialog open, so
        // it is printed first, and the new document, which ends the dialog, comes second.
        const Answer next(u"结算单退出"_s, [] {
            picture(QApplication::activeModalWidget(), u"settlement-next"_s);
            const Answer seen(u"打印预览"_s, [] { readPrint(u"settlement-print"_s); });
            for (const QString &caption : { u"打印预览"_s, u"新开单据"_s })
                for (QPushButton *const button : QApplication::activeModalWidget()->findChildren<QPushButton *>())
                    if (button->text().startsWith(caption)) {
                        button->click();
                        // Leaves the loop over the buttons at once: the click may have closed the
                        // dialog that they belong to. The next caption asks for the active dialog
                        // afresh.
                        break;
                    }
        });
        press(u"Alt+S"_s);
        // What remains open of each: 200 - 200 = 0 and 100 - 40 = 60.
        QCOMPARE(
            value(
                u"select string_agg(djbh || ' ' || hsje - yisfje, ',' order by djbh) from mxysyf where djbh in ('%1', '%2')"_s
                    .arg(whole, part)),
            whole + u" 0.00,"_s + part + u" 60.00"_s);
        // The third part is the internal key of the book, which may differ from shop to shop, so
        // section() cuts it off.
        QCOMPARE(value(u"select hsje || ' ' || je || ' ' || jsfsid from cwk where djbs = 'XSJ'"_s).section(u' ', 0, 1),
            u"240.00 240.00"_s);
        QCOMPARE(faults(), QString());

        // As a double click in the list of reversals opens it, and prints it again.
        const auto showSaved = [&](const QString &type) {
            TCaXun_recur_Frm saved(shop.session, value(u"select djbh from cwk where djlx = '%1'"_s.arg(type)));
            saved.resize(1170, 603);
            saved.show();
            QVERIFY(QTest::qWaitForWindowActive(&saved));
            picture(&saved, u"settlement-saved-"_s + type);
            const Answer seen(u"打印预览"_s, [&] { readPrint(u"settlement-again-"_s + type); });
            press(u"F8"_s);
        };
        showSaved(u"240"_s);

        // Taken back, all of it is open again, and can't be taken back twice.
        const auto list = open<QueryWindow>(u"dj_jsd_chonghong_Frm"_s, u"241"_s);
        // The dates lie years before the document, so nothing but its number can bring it up.
        list->fields()->setValues({ { u"start_rq"_s, u"2020-01-01"_s }, { u"end_rq"_s, u"2020-01-31"_s },
            { u"djbh"_s, value(u"select djbh from cwk where djlx = '240'"_s) } }); // found by its whole number
        press(u"Alt+F"_s);
        // The query runs in the background, so the count is tried until it fits.
        QTRY_COMPARE(list->rows(0).count(), 1);
        picture(list.get(), u"settlement-reversal"_s);
        const Answer sure(u"请确定是否冲红!"_s, u"Alt+Y"_s), done(u"冲红成功！"_s);
        press(u"Alt+Z"_s);
        // Once reversed, it is no longer offered.
        QTRY_COMPARE(list->rows(0).count(), 0);
        // 200 + 100: the whole of both documents is open again.
        QCOMPARE(
            value(u"select sum(hsje - yisfje) from mxysyf where djbh in ('%1', '%2')"_s.arg(whole, part)), u"300"_s);
        showSaved(u"241"_s);
        QCOMPARE(faults(), QString());
    }

    // Lines of one document, of which a colleague has settled a part meanwhile: what is left is offered again.
    void byLines()
    {
        // 7 * 20 = 140, of which a colleague will settle 20.
        const QString number = sell(7);
        const auto window = open<Tdj_xsjsd_frm>(u"dj_xsjsd_frm"_s, u"240"_s);
        type(code);
        press(u"Return"_s);
        // Set from inside the dialog, which can't return anything. Since |= never takes it back,
        // it must still be false before the tally that is expected to set it.
        bool isTaken = false;
        // Opens the tally by lines, notes whether it warns of a colleague, finds the document by
        // its number, ticks it and accepts. Afterwards the book is chosen by letters instead of
        // its number.
        const auto tally = [&] {
            const Answer tallied(u"按单据明细勾兑"_s, [&] {
                for (const QLabel *const label : QApplication::activeModalWidget()->findChildren<QLabel *>())
                    isTaken |= label->text().contains(u"正在另一台电脑上结算"_s);
                press(u"Alt+N"_s);
                type(number);
                press(u"Return"_s);
                picture(QApplication::activeModalWidget(), u"settlement-lines"_s);
                press(u"Space"_s);
                press(u"Alt+Z"_s);
                QTest::qWait(150);
            });
            press(u"F8"_s);
            type(u"xj"_s); // 现金
            press(u"Return"_s);
        };
        tally();
        QVERIFY(!isTaken);
        // The window has tallied 140 by now, but only 120 of that is still open.
        settleElsewhere(number, 20);
        {
            // Saving must notice this rather than settle 20 twice; the user has to tally again.
            const Answer refused(u"未结金额已经变动，请重新勾兑"_s);
            press(u"Alt+S"_s);
        }
        tally();
        QVERIFY(!isTaken); // what her client has left when it ended holds nobody up
        {
            Database colleague(shop.shop.connection()); // her window is still open
            // The hold belongs to the connection and ends with this block. While it lasts, PC9
            // counts as being at work, so the tally warns, yet it still lets the user go on.
            QVERIFY(colleague.hold(u"tmp_jsmxk PC9"_s));
            tally();
        }
        QVERIFY(isTaken);
        const Answer next(u"结算单退出"_s, u"Alt+N"_s);
        press(u"Alt+S"_s);
        // 20 from the colleague and 120 from this window make up the 140, and the document is
        // closed.
        QCOMPARE(value(u"select jieqing || yisfje::numeric(14, 2) from mxysyf where djbh = '%1'"_s.arg(number)),
            u"是140.00"_s);
        QCOMPARE(faults(), QString());
    }

    // All customers of a salesperson, without naming one. Nobody can receive more than is settled.
    void bySalesman()
    {
        // In the name of the user, where the other sales go to somebody else. So F9 finds this one
        // alone, 3 * 20 = 60, which is the sum in the message below.
        const QString number = sell(3, shop.session.user().name);
        const auto window = open<Tdj_xsjsd_frm>(u"dj_xsjsd_frm"_s, u"240"_s);
        {
            const Answer tallied(u"请填写结算金额"_s, [] {
                // The box follows the rows: it is checked when all are ticked and loses its check
                // as soon as one is taken out. The last Alt+A ticks them all again before Alt+Z
                // accepts. QTRY_ waits, as the box may change a little after the key.
                const auto *const all = QApplication::activeModalWidget()->findChild<QCheckBox *>();
                press(u"Alt+A"_s);
                QTRY_VERIFY(all->isChecked());
                QApplication::activeModalWidget()->findChild<QAbstractItemView *>()->setFocus();
                press(u"Space"_s); // but this one
                QTRY_VERIFY(!all->isChecked());
                press(u"Alt+A, Alt+Z"_s);
            });
            press(u"F9"_s);
        }
        {
            // F4 opens the list of books, from which the proposed one is taken.
            const Answer books(u"结算方式"_s);
            press(u"F4"_s);
        }
        press(u"Return"_s); // on to 实际收支
        type(u"6000"_s);
        press(u"Return"_s);
        {
            // A slip of the keys, a hundred times too much, is held back with both sums in the
            // message.
            const Answer refused(u"应收付 60.00 元，实际收支却是 6000.00 元"_s);
            press(u"Alt+S"_s);
        }
        // Corrected in the table and not in the window: what is saved is read from these rows.
        value(u"update tmp_jsmxk set sjsz = 60 where sjsz = 6000 returning 1"_s);
        const Answer next(u"结算单退出"_s, u"Alt+N"_s);
        press(u"Alt+S"_s);
        QCOMPARE(value(u"select jieqing from mxysyf where djbh = '%1'"_s.arg(number)), u"是"_s);
        QCOMPARE(faults(), QString());
    }

    // Who leaves the tally begins anew. Another client of this computer would take the same rows.
    void leavesTheTally()
    {
        sell(1);
        const auto window = open<Tdj_xsjsd_frm>(u"dj_xsjsd_frm"_s, u"240"_s);
        type(code);
        press(u"Return"_s);
        {
            // Accepted but not saved, so the rows of this settlement stay in the tmp_ tables.
            const Answer tallied(u"请填写结算金额"_s, u"Space, Alt+Z"_s);
            press(u"F7"_s);
        }
        // Rows in the three tables together that belong to anyone but the colleague.
        const QString left
            = u"select count(*) from (select clientid from tmp_jsmxk union all select clientid from tmp_js_mxls "
              "union all select clientid from tmp_dj_jsmx) l where clientid <> 'PC9'"_s;
        QVERIFY(value(left).toInt() > 2);
        // A second client with the same settings but its own connection, thus the same computer.
        // Opening its window must not clear the rows of the first.
        Database database(shop.shop.connection());
        Session second(database, shop.ini);
        const Tdj_xsjsd_frm elsewhere(second, u"240"_s); // another client on this computer leaves them alone
        QVERIFY(value(left).toInt() > 2);
        // Moves the date on for as long as it lives, so session.today() at the end gives the new
        // day, which the window must show as well.
        const Tomorrow tomorrow; // it has been open overnight
        const Answer tallied(u"请填写结算金额"_s, u"Space, Escape"_s);
        press(u"F7"_s);
        // F7 has thrown the old tally away before showing a new one, and Escape keeps nothing of
        // that.
        QCOMPARE(value(left), u"0"_s);
        QCOMPARE(window->findChild<QLineEdit *>(u"rq"_s)->text(), shop.session.today());
    }

    // Whoever asks what a customer owes at the end of a month gets the same sum.
    void month()
    {
        // Read anew at each call; the comparisons below take place at different times.
        const auto owed
            = [this] { return value(u"select yshye from mchk where dwbh = '%1'"_s.arg(customer)).toDouble(); };
        // The customer may owe something from earlier slots, so only the difference counts. Sales
        // of 200 and 100 less a return of 40 make 260. Settled are 60, 200 and -40; the 60 is
        // reversed and 30 settled instead, together 190. That leaves 260 - 190 = 70, all of it on
        // the second sale.
        const double before = owed();
        const QString first = sell(10), second = sell(5), returned = takeBack(first, 2);
        const QString part = settleElsewhere(second, 60);
        settleElsewhere(first, 200);
        settleElsewhere(returned, -40);
        // The reversal is a document as well and takes the next number of the same kind.
        value(u"select SBP_jsd_ch(next_number('XSJ'), '%1', 'XSJ')"_s.arg(part));
        settleElsewhere(second, 30);
        // The second sale is on three papers: the settlement of 60, its reversal and the
        // settlement of 30. Were one of them to show another total, distinct would give more than
        // a single value.
        QCOMPARE(value(u"select string_agg(distinct d.hsje::numeric(14, 2)::text, ',') from cwk s, "
                       u"settled_documents(s.djbh) d "
                       "where s.djbs = 'XSJ' and d.djbh = '%1'"_s.arg(second)),
            u"100.00"_s); // each paper says the same of it
        // Invoicing must not change what is owed, so it takes place before the sum is compared.
        value(u"select add_to_invoice('PC9', '%1')"_s.arg(second));
        value(u"select save_invoice('PC9', 'FP77', '销', '%1')"_s.arg(shop.session.today()));
        QCOMPARE(owed(), before + 70);
        QCOMPARE(faults(), QString());

        const auto window = open<Tdj_xsjsd_frm>(u"dj_xsjsd_frm"_s, u"240"_s);
        type(code);
        press(u"Return"_s);
        // The same sum from three more places: the settlement window, the ledger of book 113,
        // where it is increases less decreases, and the query of balances.
        QCOMPARE(window->findChild<QLineEdit *>(u"yfka"_s)->text().toDouble(), owed());
        QCOMPARE(value(u"select sum(zengjje - jiansje) from zhbuzhye join zhbuzl using (jsfsid) "
                       "where jsfsbh = '113' and dwbh = '%1'"_s.arg(customer))
                     .toDouble(),
            owed());
        QueryWindow balances(shop.session, definedQuery(shop.session, u"CW_WL"_s, {}));
        balances.run();
        // locate() also moves to the customer's row, which the next line reads. It may only be
        // asked once the query has ended.
        QTRY_VERIFY(!balances.isBusy() && balances.rows(0).locate({ { u"danwbh"_s, code } }));
        QCOMPARE(balances.rows(0).number(u"yshye"), owed());
    }

    // A customer with 5,000 open documents is settled at once.
    void thousands()
    {
        // The highest key among the active partners, at the other end from the customer of the
        // remaining slots.
        const Rows many = shop.shop.database().run(
            u"update mchk set xsxde = 0 where dwbh = (select max(dwbh) from mchk where beactive = '是' and dwbh <> 'DWI00010000') returning *"_s);
        const Values partner{ { u"dwbh"_s, many.first().text(u"dwbh") } };
        // 5000 documents of three lines at 10 each, written straight into the table, since posting
        // them one by one would take long.
        shop.shop.database().run(uR"(
            insert into mxysyf (djbh, dj_sn, dj_sort, rq, dwbh, ywy, spid, shl, hshj, hsje)
            select 'XSA9' || to_char(n, 'FM0000000'), line, line, '2026-12-01', :dwbh, '孙悦', 'SPH00000001', 1, 10, 10
            from generate_series(1, 5000) n, generate_series(1, 3) line)"_s,
            partner);
        // The rows above went past the posting, so the balance is raised by hand with their sum,
        // 15000 * 10 = 150000. Without this faults() would find the books at odds.
        shop.shop.database().run(u"select change_balance('yshye', 'XSA90000001', :dwbh, 150000)"_s, partner);
        const auto window = open<Tdj_xsjsd_frm>(u"dj_xsjsd_frm"_s, u"240"_s);
        type(many.first().text(u"danwbh"));
        press(u"Return"_s);
        QElapsedTimer clock;
        // Measured from the tally to the end of saving; opening the window and choosing the
        // customer are not part of it. The limit is 8 seconds.
        clock.start();
        const Answer tallied(u"请填写结算金额"_s, u"Alt+A, Alt+Z"_s);
        press(u"F7"_s);
        type(u"102"_s);
        press(u"Return"_s);
        const Answer next(u"结算单退出"_s, u"Alt+N"_s);
        press(u"Alt+S"_s);
        QVERIFY2(clock.elapsed() < 8000, qPrintable(QString::number(clock.elapsed())));
        // 5000 documents * 3 lines, each of them closed.
        QCOMPARE(value(u"select count(*) from mxysyf where djbh like 'XSA9%' and jieqing = '是'"_s), u"15000"_s);
        QCOMPARE(faults(), QString());
    }

    // A part of a document is invoiced, later the rest, never more.
    void invoices()
    {
        // 4 * 20 = 80 to be invoiced.
        const QString number = sell(4);
        const auto sheet = shop.open(u"InvoiceManageCenterForm"_s);
        sheet->head().focus(*sheet->head().field(u"dwmch"));
        // Takes the document from the list at the side into the sheet, enters the amount and the
        // invoice number and saves. The underscore is there because register is a keyword of C++.
        // The document must still be in the list, so something has to be left to invoice.
        const auto register_ = [&](const QString &amount, const QString &invoice) {
            SideList &documents = SideList::of(*sheet);
            QVERIFY(documents.rows().locate({ { u"djbh"_s, number } }));
            press(u"Alt+A"_s);
            sheet->grid().setFocus();
            sheet->grid().setCurrentField(u"NoIssueInvoiceAmount"_s);
            // The field already offers what isn't invoiced yet; Return alone accepts that.
            if (!amount.isEmpty()) // else the rest
                type(amount);
            press(u"Return"_s);
            sheet->head().focus(*sheet->head().field(u"InvoiceNo"));
            type(invoice);
            picture(sheet.get(), u"invoice-registration"_s);
            const Answer done(u"发票录入完成！"_s);
            press(u"Alt+S"_s);
        };
        type(code);
        press(u"Return"_s);
        // 48.20 of 80 leaves 31.80, so the document isn't marked as fully invoiced.
        register_(u"48.2"_s, u"FP1"_s);
        QCOMPARE(
            value(u"select IssueInvoiceAmount::numeric(14, 2) || IsNo_IssueInvoice from cwk where djbh = '%1'"_s.arg(
                number)),
            u"48.20否"_s);
        {
            // 32 is just above the 31.80 that are left.
            const Answer refused(u"未开发票金额不能大于单据金额减去已开发票金额！"_s);
            QVERIFY(SideList::of(*sheet).rows().locate({ { u"djbh"_s, number } }));
            press(u"Alt+A"_s);
            sheet->grid().setFocus();
            sheet->grid().setCurrentField(u"NoIssueInvoiceAmount"_s);
            type(u"32"_s);
            press(u"Return"_s);
            press(u"Escape"_s);
        }
        // Takes the line with the refused amount off the sheet; register_() adds the document
        // again.
        press(u"Ctrl+Del"_s);
        // An empty amount means the rest: 48.20 + 31.80 = 80.00, and now the mark is set.
        register_({}, u"FP2"_s);
        QCOMPARE(
            value(u"select IssueInvoiceAmount::numeric(14, 2) || IsNo_IssueInvoice from cwk where djbh = '%1'"_s.arg(
                number)),
            u"80.00是"_s);
        {
            const Answer list(u"销售发票"_s, [] {
                picture(QApplication::activeModalWidget(), u"invoice-registered"_s);
                // Deleting an invoice asks first and reports afterwards, so both answers are ready
                // before Alt+D.
                const Answer sure(u"里面的单据可以重新开票"_s, u"Alt+O"_s), done(u"已删除"_s);
                press(u"Alt+D"_s); // the last one
                press(u"Escape"_s);
            });
            press(u"Alt+E"_s);
        }
        // FP2 is gone and its 31.80 are free again, while FP1 keeps its 48.20.
        QCOMPARE(
            value(u"select IssueInvoiceAmount::numeric(14, 2) || IsNo_IssueInvoice from cwk where djbh = '%1'"_s.arg(
                number)),
            u"48.20否"_s);
    }

    // What was chosen before the window was closed comes back with its partner.
    void invoiceGoesOn()
    {
        const QString number = sell(4);
        {
            const auto sheet = shop.open(u"InvoiceManageCenterForm"_s);
            sheet->head().focus(*sheet->head().field(u"dwmch"));
            type(code);
            press(u"Return"_s);
            QVERIFY(SideList::of(*sheet).rows().locate({ { u"djbh"_s, number } }));
            press(u"Alt+A"_s);
            // Closed without saving. The block also destroys this window before the next one
            // opens.
            sheet->close();
        }
        const auto sheet = shop.open(u"InvoiceManageCenterForm"_s);
        // Nothing has been typed in the new window: the document and its customer come from what
        // the old one left.
        QCOMPARE(sheet->lines().text(u"djbh"), number);
        QCOMPARE(sheet->head().text(u"dwbh"), customer);

        sheet->head().focus(*sheet->head().field(u"dwmch"));
        // The second slip starts with an empty customer. Esc must still go back to the one that
        // belongs to the chosen lines, not to the state before the last slip.
        for (int slip = 0; slip < 2; ++slip) {
            const Answer unknown(u"没有可选记录"_s);
            type(u"nobody"_s);
            press(u"Return"_s);
            QTRY_COMPARE(sheet->head().text(u"dwbh"), QString());
        }
        press(u"Esc"_s); // takes her back, and not only her name
        QTRY_COMPARE(sheet->head().text(u"dwbh"), customer);
        // Otherwise the chosen line would come back in the next window of this kind.
        sheet->lines().remove();
    }

    // Three of four boxes are on the first invoice; a second one can't have more than the last.
    void invoicesOverGoods()
    {
        const QString number = sell(4);
        const auto sheet = shop.open(u"FaPiao_GL_Frm"_s);
        sheet->head().setText(u"direction", u"销售"_s);
        sheet->head().setText(u"dwbh", customer);
        // Chooses the document in the dialog and brings its lines into the sheet. Used twice,
        // before and after a part of it has been invoiced.
        const auto pick = [&] {
            const Answer chosen(u"选择单据"_s, [&] {
                // A cast of a reference throws if another dialog than the chooser is open.
                Grid &heads = dynamic_cast<Chooser &>(*QApplication::activeModalWidget()).content().heads();
                QVERIFY(heads.dataset()->locate({ { u"djbh"_s, number } }));
                heads.setFocus();
                press(u"Space"_s);
                picture(QApplication::activeModalWidget(), u"invoice-documents"_s);
                press(u"Alt+Z"_s);
                QTest::qWait(150);
            });
            press(u"Alt+A"_s);
        };
        const auto save = [&](const QString &invoice) {
            sheet->head().setText(u"fapiaoh", invoice);
            picture(sheet.get(), u"invoices"_s);
            press(u"Alt+S"_s);
        };
        pick();
        QCOMPARE(sheet->lines().text(u"hsje").toDouble(), 80.0);
        sheet->head().field(u"counts")->widget()->setFocus();
        // Ticking the box draws an invoice number for the sheet.
        press(u"Space"_s);
        const QString drawn = sheet->head().text(u"fapiaoh");
        QVERIFY(drawn.startsWith(u"FPH"_s));
        sheet->grid().setFocus();
        QTest::qWait(20);
        QCOMPARE(sheet->head().text(u"fapiaoh"), drawn); // leaving the box draws no other
        // The price contains the tax: 3 pieces stay 60 in all, whatever the rate. At 13 percent
        // that is about 53.10 net and 6.90 tax, and both must add up to 60 without a stray cent.
        sheet->lines().enter(u"shlv", 13);
        sheet->lines().enter(u"shl", 3);
        QCOMPARE(sheet->lines().number(u"je") + sheet->lines().number(u"she"), 60.0);
        // Saving leads through four dialogs: the question whether all is right, the one about
        // printing, the preview and the final message. All are expected before Alt+S.
        const Answer checked(u"是否填写正确？"_s), printed(u"是/否打印发票"_s, u"Alt+Y"_s),
            seen(u"打印预览"_s, [] { readPrint(u"invoice-print"_s); }), done(u"发票存盘完成！"_s);
        save(u"FP9"_s);
        QCOMPARE(
            value(
                u"select fx || kaipze::numeric(14, 2) || (je + she)::numeric(14, 2) from fapiaogl where fapiaoh = 'FP9'"_s),
            u"销60.0060.00"_s);
        // One piece of four is left, so the document isn't finished.
        QCOMPARE(value(u"select is_fpwc from cwk where djbh = '%1'"_s.arg(number)), u"否"_s);

        // Pretends that the other invoice window has registered the same document. Choosing it
        // again must then ask, and Alt+Y goes on regardless.
        shop.shop.database().run(
            u"with invoice as (insert into DAT_InvoiceMaster (djbh, InvoiceNo) values ('FPHR', 'R1')) "
            "insert into DAT_InvoiceDetail (djbh, xgdjbh) values ('FPHR', :number)"_s,
            { { u"number"_s, number } });
        {
            const Answer twice(u"在“发票登记中心”已经开过发票 R1"_s, u"Alt+Y"_s);
            pick();
        }
        // 4 - 3: only what hasn't been invoiced is offered.
        QCOMPARE(sheet->lines().number(u"shl"), 1.0);
        {
            // Refused for its number alone, as the quantity of 1 would be allowed.
            const Answer again(u"是否填写正确？"_s), refused(u"发票号重复，请重新填写"_s);
            save(u"FP9"_s);
        }
        sheet->lines().enter(u"shl", 2);
        {
            // A number that isn't taken yet, so it is the quantity that stops this one.
            const Answer again(u"是否填写正确？"_s), refused(u"只有 1 没有开票，不能开 2"_s);
            save(u"FP10"_s);
        }

        // Taken back, all of it can be invoiced again.
        const Answer list(u"销项发票"_s, [] {
            Grid &saved = dynamic_cast<Chooser &>(*QApplication::activeModalWidget()).content().heads();
            QVERIFY(saved.dataset()->locate({ { u"fapiaoh"_s, u"FP9"_s } }));
            QTest::qWait(300); // its lines
            picture(QApplication::activeModalWidget(), u"invoices-saved"_s);
            const Answer sure(u"确定要删除发票 FP9 吗？"_s, u"Alt+O"_s), deleted(u"发票 FP9 已删除"_s);
            press(u"Alt+D"_s);
            press(u"Alt+X"_s);
        });
        press(u"Alt+E"_s);
        // Both marks are back at 否 and the invoiced quantity of the lines is 0 again, as if
        // nothing had been invoiced.
        QCOMPARE(value(u"select yikaifp || is_fpwc || (select sum(yikfapsl)::integer from ywmxk where djbh = c.djbh) "
                       "from cwk c where djbh = '%1'"_s.arg(number)),
            u"否否0"_s);
        QCOMPARE(faults(), QString());
    }

    // What was taken back after its invoice is offered once more, for a negative one.
    void invoicedAndTakenBack()
    {
        const QString number = sell(4);
        // Invoices the document in both ways, by its goods with save_invoice() and by its amount
        // with SBP_InvoiceRecord_Save(). The amount is whatever is left at that moment, so the
        // same lambda serves for the second, negative invoice. It returns the three marks and the
        // sum invoiced so far.
        const auto invoice = [&](const QString &name) {
            value(u"select add_to_invoice('PC9', '%1')"_s.arg(number));
            value(u"select save_invoice('PC9', '%1', '销', '%2')"_s.arg(name, shop.session.today()));
            value(u"insert into temp_Invoice_Records (clientid, djbh, dwbh, NoIssueInvoiceAmount) "
                  "select 'PC9', djbh, dwbh, hsje - IssueInvoiceAmount from cwk where djbh = '%1' returning 1"_s.arg(
                      number));
            value(u"select SBP_InvoiceRecord_Save('PC9', '', '', '', '%1', '%2', '', '')"_s.arg(customer, name));
            return value(
                u"select yikaifp || is_fpwc || IsNo_IssueInvoice || IssueInvoiceAmount::integer from cwk where djbh = '%1'"_s
                    .arg(number));
        };
        QCOMPARE(invoice(u"FP78"_s), u"是是是80"_s);
        // The sale is worth 0 afterwards while 80 have been invoiced, so the marks are taken off
        // and it is open for invoicing once more.
        value(u"select red_reverse('%1')"_s.arg(number));
        QCOMPARE(value(u"select is_fpwc || IsNo_IssueInvoice from cwk where djbh = '%1'"_s.arg(number)), u"否否"_s);
        // The rest is now 0 - 80 = -80, and 80 - 80 = 0 makes the document complete again.
        QCOMPARE(invoice(u"FP79"_s), u"是是是0"_s);
        QCOMPARE(value(u"select sum(kaipze)::integer from fapiaogl where djbh = '%1'"_s.arg(number)), u"0"_s);
    }

    // A book without money that postings need stays all the same.
    void neededBook()
    {
        // Only keys are sent to this window, so QWidget will do as its class.
        const auto books = open<QWidget>(u"FrmInfo_ZhangBo"_s, u"zhbuzl"_s);
        type(u"106"_s);
        press(u"Return"_s);
        // The refusal comes after the user has confirmed, and the book must still be active in the
        // end.
        const Answer sure(u"确定要删除"_s, u"Alt+O"_s), refused(u"系统记账要用这个账簿，不能删除"_s);
        press(u"Alt+D"_s);
        QCOMPARE(value(u"select beactive from zhbuzl where jsfsbh = '106'"_s), u"是"_s);
    }

    // Amounts that leave documents open, and what each line gets.
    void spread_data()
    {
        QTest::addColumn<QString>("lines"); // what is open of each
        QTest::addColumn<double>("settled");
        QTest::addColumn<QString>("shares");
        // 120 fills the first line with 100 and leaves 20 for the second.
        QTest::newRow("the oldest lines first") << u"100,50,30"_s << 120.0 << u"100.00,20.00,0.00"_s;
        // 149.50 of 150 leaves 0.50, which is less than 1: the last line is settled in full
        // instead of keeping a tiny rest.
        QTest::newRow("less than 1 is let go") << u"100,50"_s << 149.5 << u"100.00,50.00"_s;
        QTest::newRow("a credit") << u"-100,-50"_s << -120.0 << u"-100.00,-20.00"_s;
        QTest::newRow("nothing of a credit") << u"-100,-50"_s << 0.0 << u"0.00,0.00"_s;
        // What was taken back counts in full and adds to what the other line can get: 60 + 30 =
        // 90.
        QTest::newRow("goods taken back last") << u"100,-30"_s << 60.0 << u"90.00,-30.00"_s;
        // Again the -30 counts in full wherever it stands: 110 + 30 = 140 is to be shared, 100 for
        // the first line and 40 for the third.
        QTest::newRow("goods taken back in between") << u"100,-30,60"_s << 110.0 << u"100.00,-30.00,40.00"_s;
    }
    void spread()
    {
        QFETCH(QString, lines);
        QFETCH(double, settled);
        QFETCH(QString, shares);
        Database &database = shop.shop.database();
        const Values known{ { u"lines"_s, lines }, { u"settled"_s, settled } };
        // Every row of data uses the same document number, so the lines of the previous one have
        // to go first.
        database.run(u"delete from mxysyf where djbh = 'XSA1'"_s);
        // The ordinality numbers the amounts as they are listed, which gives the lines their
        // order.
        database.run(uR"(insert into mxysyf (djbh, dj_sn, hsje)
                         select 'XSA1', place, amount::numeric from string_to_table(:lines, ',') with ordinality l(amount, place))"_s,
            known);
        // Offers the document as a ticked row: its total is the sum of its lines, and the amount
        // to be settled is the one of this test.
        database.run(uR"(insert into tmp_dj_jsmx (clientid, djbh, hsje, cysyfk, jieqing)
                         select 'other', 'XSA1', sum(hsje), :settled::numeric, 1 from mxysyf where djbh = 'XSA1')"_s,
            known);
        database.run(u"select spread_settlement('other', 'XSJ草')"_s);
        QCOMPARE(
            value(
                u"select string_agg(jiesje::numeric(14, 2)::text, ',' order by recnum) from tmp_js_mxls where clientid = 'other'"_s),
            shares);
        // The total for the payment must be the sum of the shares. With 149.50 it has to become
        // 150.00, since the lines got that much.
        QCOMPARE(value(u"select cysyfk - (select sum(jiesje) from tmp_js_mxls where clientid = 'other') from tmp_jsmxk "
                       "where clientid = 'other'"_s) // what the window says is what is booked
                     .toDouble(),
            0.0);
        // The next amounts must not find this document still offered.
        database.run(u"delete from tmp_dj_jsmx where clientid = 'other'"_s);
    }
};

QTEST_MAIN(SettlementTest)
#include "SettlementTest.moc"
