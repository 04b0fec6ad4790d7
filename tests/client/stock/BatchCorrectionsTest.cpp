/*
 * Drives the two windows in which batches at a storage place are corrected, mostly with keys as a
 * user would, and then asks the database what has become of it. A place is chosen in the head, the
 * side list shows its goods, and the lines show the batches of the marked one; Alt+S saves them.
 * An Answer is declared before the step that brings up its message and lives to the end of its
 * block. The tests share one database, so what one has saved is there for the next; several
 * therefore insert goods of their own.
 */
#include "client/shell/Login.h"
#include "client/stock/Stock.h"
#include "client/worksheet/SideList.h"
#include "tests/client/worksheet/OpenSheets.h"

class BatchCorrectionsTest : public QObject
{
    Q_OBJECT

private:
    OpenSheets sheets{ registerStock };
    // The place with the most goods, since the tests move down its list. It is asked from the
    // sheets and so has to be declared after them.
    QString place = sheets.value(
        u"select huowname from huoweizl join hwsp using (hw) group by 1 order by count(*) desc limit 1"_s);

    // Opens a window at the place HWI00000001 with the given article marked, and returns when its
    // batches are shown. The article must be in stock there before the call, or the list can't
    // find it.
    std::unique_ptr<WorkSheet> openAt(const QString &module, const QString &article)
    {
        std::unique_ptr<WorkSheet> sheet = sheets.open(module);
        sheet->head().setText(u"huowname", sheets.value(u"select huowname from huoweizl where hw = 'HWI00000001'"_s));
        SideList &goods = SideList::of(*sheet);
        goods.read();
        goods.rows().locate({ { u"spid"_s, article } });
        // The macro contains a bare return, which wouldn't compile in a function that returns a
        // pointer; hence the lambda. If the wait fails, the sheet is returned all the same.
        [&] { QTRY_COMPARE(sheet->key().value(u"spid").toString(), article); }();
        return sheet;
    }

private slots:
    // Whoever leaves isn't told about a place that she has mistyped when the window has gone.
    void leftWithAMistypedPlace()
    {
        const std::unique_ptr<WorkSheet> sheet = sheets.open(u"Frmupdate_pihao_pici"_s);
        sheet->head().focusFirst();
        type(u"zzz"_s);
        QVERIFY(sheet->close());
        // Gives events that are still waiting a chance to run, so that a late message would show
        // up here.
        QTest::qWait(20);
    }

    // Nobody goes on before the batches add up.
    void addUp_data()
    {
        QTest::addColumn<QString>("module");
        QTest::addColumn<QString>("complaint");
        QTest::newRow("batches") << u"Frmupdate_pihao_pici"_s << u"修改批次数量汇总和货位数量不一致"_s;
        QTest::newRow("numbers") << u"KuCun_PiCi_Xiugai"_s << u"货位数量与批次数量不一致"_s;
    }
    void addUp()
    {
        QFETCH(const QString, module);
        QFETCH(const QString, complaint);
        const std::unique_ptr<WorkSheet> sheet = sheets.open(module);
        // The log keeps the title as RunModuleName, and the query below looks for this one in both
        // rows.
        sheet->setWindowTitle(u"批次修改"_s);
        sheet->head().focusFirst();
        type(place);
        press(u"Return"_s);
        SideList &goods = SideList::of(*sheet);
        QVERIFY(goods.rows().count() > 2);
        // The batches follow the list with a delay; typing before they have come would change the
        // wrong goods or none.
        QTRY_COMPARE(sheet->key().value(u"spid").toString(), goods.rows().text(u"spid"));
        QVERIFY(!sheet->lines().isEmpty());

        // hwshl is the stock at the place, which the batches have to add up to. One less in the
        // first batch breaks that until N1 makes up for it.
        const double stock = goods.rows().number(u"hwshl"), first = sheet->lines().number(u"shl");
        sheet->grid().setFocus();
        sheet->grid().setCurrentField(u"shl"_s);
        type(QString::number(first - 1));
        press(u"Return"_s);
        {
            const Answer stays(complaint);
            goods.grid().setFocus();
            press(u"Down"_s);
            // Long enough for a delayed move to the next goods to show, had the refusal not held
            // it back.
            QTest::qWait(400);
        }
        QCOMPARE(goods.rows().currentRow(), 0);
        // Two ways to leave: searching for other goods and choosing another place. Both are
        // refused, and the typed place is put back.
        for (const bool searches : { true, false }) { // the list stays with the goods whose batches are shown
            const Answer stays(complaint);
            if (searches)
                press(u"Alt+F"_s);
            else
                sheet->head().focusFirst();
            type(searches ? goods.rows().textAt(1, u"spbh") : u"常温库"_s);
            press(u"Return"_s);
            QTest::qWait(400);
            QCOMPARE(goods.rows().text(u"spid"), sheet->key().value(u"spid").toString());
            QCOMPARE(sheet->head().text(u"huowname"), place);
        }
        {
            const Answer stays(complaint);
            // Closing is leaving too, so the window must stay open with its changes.
            QVERIFY(!sheet->close());
            QTest::qWait(10);
        }
        picture(sheet.get(), module);
        const QString batches = u"select sum(shl) from Store_pihao_pici where (hw, spid) = ('%1', '%2')"_s.arg(
            sheet->key().value(u"hw").toString(), sheet->key().value(u"spid").toString());
        QCOMPARE(sheets.value(batches).toDouble(), stock); // who counts or sells meanwhile sees none of it

        // The first batch is one short, so N1 may hold exactly 1. With 2 the sum is stock - 1 + 2,
        // one too many, and saving is refused; with 1 it is right.
        press(u"Alt+A"_s);
        type(u"N1"_s);
        press(u"Return, Return"_s);
        type(u"20970531"_s);
        press(u"Return"_s);
        type(u"2"_s);
        press(u"Return"_s);
        {
            const Answer stays(complaint);
            press(u"Alt+S"_s);
        }
        // The refusal has left the new line in place, so its quantity is just typed again.
        sheet->grid().setCurrentField(u"shl"_s);
        type(u"1"_s);
        press(u"Return"_s);
        {
            const Answer done(u"保存"_s);
            press(u"Alt+S"_s);
        }
        // The refused attempt must leave no trace in the log.
        QCOMPARE(sheets.value(u"select count(*) from S_Logs where UserOperation like '%N1%改为 2'"_s), u"0"_s);
        QCOMPARE(sheets.value(u"select sxrq from Store_pihao_pici where pihao = 'N1' limit 1"_s), u"2097-05-31"_s);
        QCOMPARE(sheets.value(batches).toDouble(), stock);
        // The last five words are the part on N1: number, 数量, 0, 改为, 1. A new batch is logged as a
        // change from 0.
        QCOMPARE(
            sheets
                .value(
                    u"select UserOperation from S_Logs where RunModuleName = '批次修改' order by RowID desc limit 1"_s)
                .section(u' ', -5),
            u"批号“N1” 数量 0 改为 1"_s);
        // The same step that was refused above goes through now that the batches add up.
        goods.grid().setFocus();
        press(u"Down"_s);
        QTRY_COMPARE(sheet->key().value(u"spid").toString(), goods.rows().text(u"spid"));
        QCOMPARE(goods.rows().currentRow(), 1);
        QVERIFY(sheet->close());
    }

    // A new batch is for the goods that are marked, however fast the next key comes.
    void keysFasterThanTheList()
    {
        const std::unique_ptr<WorkSheet> sheet = sheets.open(u"Frmupdate_pihao_pici"_s);
        sheet->head().focusFirst();
        type(place);
        press(u"Return"_s);
        const Dataset &goods = SideList::of(*sheet).rows();
        SideList::of(*sheet).grid().setFocus();
        // No wait between the keys: the list is on row 2 before its batches can have come, and the
        // new line must still carry the article of that row.
        press(u"Down, Down, Alt+A"_s);
        QCOMPARE(goods.currentRow(), 2);
        QCOMPARE(sheet->lines().text(u"spid"), goods.text(u"spid"));
        // Without the new line nothing is left to save, so the window closes unasked.
        sheet->lines().remove();
        QVERIFY(sheet->close());
    }

    // A batch changes in the database between typing and saving. The save has to be refused as a
    // whole, the stock shown anew and the new line kept.
    void soldMeanwhile()
    {
        const std::unique_ptr<WorkSheet> sheet = sheets.open(u"Frmupdate_pihao_pici"_s);
        sheet->head().focusFirst();
        type(place);
        press(u"Return"_s);
        QTRY_VERIFY(!sheet->lines().isEmpty());
        const double first = sheet->lines().number(u"shl"), stock = SideList::of(*sheet).rows().number(u"hwshl");
        sheet->grid().setFocus();
        sheet->grid().setCurrentField(u"shl"_s);
        type(QString::number(first - 1));
        press(u"Return, Alt+A"_s);
        type(u"N2"_s);
        press(u"Return, Return, Return"_s);
        // Makes up for the one taken from the first batch. The sum is right, so the refusal below
        // can't come from that.
        type(u"1"_s);
        press(u"Return"_s);
        // Sells one from the very batch that was corrected, past the window, as a till would.
        sheets.shop.database().run(u"select move_stock('XSL', 1, p.spid, p.hw, chkshl => 1, GuidPiCi => p.GuidPiCi) "
                                   "from Store_pihao_pici p where p.GuidPiCi = :GuidPiCi"_s,
            { { u"GuidPiCi"_s, sheet->lines().valueAt(0, u"GuidPiCi") } });
        const Answer told(u"刚刚有出入库"_s);
        press(u"Alt+S"_s);
        // Says little alone, as the typed value and the sale both give first - 1; the stock in the
        // next line shows that the figures were read again.
        QCOMPARE(sheet->lines().number(u"shl"), first - 1);
        QCOMPARE(SideList::of(*sheet).rows().number(u"hwshl"), stock - 1);
        QCOMPARE(sheets.value(u"select count(*) from Store_pihao_pici where pihao = 'N2'"_s), u"0"_s);
        QVERIFY(sheet->lines().locate({ { u"pihao"_s, u"N2"_s } })); // nobody types it again
        sheet->lines().remove();
        QVERIFY(sheet->close());
    }

    // Two numbers were one, and a piece of it had the third. What that has cost goes with it.
    void numberOfOthers()
    {
        // The corrections keep the sum at 10: 3 pieces of A become B, B grows from 5 to 6, and C
        // falls from 2 to 1.
        sheets.shop.database().runScript(R"(
            insert into spkfk (spid, spbh, spmch) values ('SPN', 'N', 'N');
            insert into hwsp (hw, spid, hwshl) values ('HWI00000001', 'SPN', 10);
            insert into Store_pihao_pici (GuidPiCi, hw, spid, shl, gebjj, pihao, sxrq) values
                ('N1', 'HWI00000001', 'SPN', 3, 1, 'A', '2040-01'), ('N2', 'HWI00000001', 'SPN', 5, 2, 'B', '2041-01'), ('N3', 'HWI00000001', 'SPN', 2, 5, 'C', '2042-01');)");
        const std::unique_ptr<WorkSheet> sheet = openAt(u"KuCun_PiCi_Xiugai"_s, u"SPN"_s);
        const auto correct = [&](int line, const QString &column, const QString &typed) {
            sheet->lines().moveTo(line);
            sheet->lines().enter(column, typed);
        };
        correct(0, u"pihao"_s, u"B"_s);
        correct(1, u"shl"_s, u"6"_s);
        correct(2, u"shl"_s, u"1"_s);
        {
            const Answer done(u"保存完成"_s);
            press(u"Alt+S"_s);
        }
        // B has 3 + 6 = 9 pieces that cost 3 × 1 + 5 × 2 + 1 × 5 = 18, so 2 each; the piece from C
        // brings its cost of 5 along. The total of 23 stays the same. The pieces from A take over
        // B's expiry date.
        QCOMPARE(sheets.value(u"select string_agg(concat_ws(' ', pihao, sxrq, trim_scale(shl), trim_scale(gebjj)), ', "
                              u"' order by pihao) "
                              "from sphwph where spid = 'SPN'"_s),
            u"B 2041-01 9 2, C 2042-01 1 5"_s);
        // The line that was A has gone into B.
        QCOMPARE(sheet->lines().count(), 2);
        QVERIFY(sheet->close());
    }

    // Who holds a box holds all that nobody can tell from it.
    void heldEverywhere()
    {
        // One number in three batches: two at the place that is opened and one elsewhere, which
        // the window doesn't show but has to change as well.
        sheets.shop.database().runScript(R"(
            insert into spkfk (spid, spbh, spmch) values ('SPQ', 'Q', 'Q');
            insert into hwsp (hw, spid, hwshl) values ('HWI00000001', 'SPQ', 3), ('HWI00000003', 'SPQ', 3);
            insert into Store_pihao_pici (GuidPiCi, hw, spid, shl, pihao) values
                ('Q1', 'HWI00000001', 'SPQ', 1, 'A'), ('Q2', 'HWI00000001', 'SPQ', 2, 'A'), ('Q3', 'HWI00000003', 'SPQ', 3, 'A');)");
        const std::unique_ptr<WorkSheet> sheet = openAt(u"Frmupdate_pihao_pici"_s, u"SPQ"_s);
        const auto states = [&] {
            return sheets.value(
                u"select string_agg(dangqzht, ' ' order by GuidPiCi) from Store_pihao_pici where spid = 'SPQ'"_s);
        };
        // A state that isn't known is refused as it is entered, not when it is saved.
        QVERIFY_THROWS_EXCEPTION(Refused, sheet->lines().enter(u"dangqzht"_s, u"合各"_s));
        for (const int line : { 0, 1 }) {
            sheet->lines().moveTo(line);
            sheet->lines().enter(u"dangqzht"_s, u"锁定"_s);
        }
        {
            const Answer done(u"批号“A” 在所有货位由“合格”改为“锁定”"_s);
            press(u"Alt+S"_s);
        }
        QCOMPARE(states(), u"锁定 锁定 锁定"_s);
        sheet->lines().enter(u"dangqzht"_s, u"合格"_s);
        {
            // Esc leaves the signature out, and then nothing may be saved: the states below are
            // still locked.
            const Answer leaves(u"高级口令认证"_s, u"Esc"_s); // free again: somebody who judges goods signs
            press(u"Alt+S"_s);
        }
        QCOMPARE(states(), u"锁定 锁定 锁定"_s);
        // Gives the user spy a known password, so that the next dialog can be signed.
        storePassword(sheets.shop.database(),
            sheets.value(u"select ZhyID from S_Info_ZhiYuan where LoginName = 'spy'"_s), u"secret"_s);
        {
            // Two messages follow one key: first the signature, then the report. Both answers have
            // to be in place before it.
            const Answer signs(u"高级口令认证"_s, [] {
                type(u"spy"_s);
                press(u"Return"_s);
                type(u"secret"_s);
                press(u"Return, Return"_s);
            });
            const Answer done(u"在所有货位由“锁定”改为“合格”"_s);
            press(u"Alt+S"_s);
        }
        QCOMPARE(states(), u"合格 合格 合格"_s);
        // The state was entered in one line; the other one has to show it too.
        QCOMPARE(sheet->lines().textAt(0, u"dangqzht"), u"合格"_s);
        QVERIFY(sheet->close());
    }

    // What is printed on the boxes of a delivery is corrected on every shelf; who does it reads which boxes keep the
    // old.
    void printedOnAll_data()
    {
        QTest::addColumn<QString>("module");
        QTest::newRow("batches") << u"Frmupdate_pihao_pici"_s;
        QTest::newRow("numbers") << u"KuCun_PiCi_Xiugai"_s;
    }
    void printedOnAll()
    {
        QFETCH(const QString, module);
        // Runs once for each window on the same database, so it clears its rows first and puts up
        // with the article being there already. P1 and P2 share pici_from and so are one delivery
        // on two shelves; P3 has the same number from another one.
        sheets.shop.database().runScript(R"(
            delete from Store_pihao_pici where spid = 'SPP';
            delete from hwsp where spid = 'SPP';
            insert into spkfk (spid, spbh, spmch) values ('SPP', 'P', 'P') on conflict do nothing;
            insert into hwsp (hw, spid, hwshl) values ('HWI00000001', 'SPP', 1), ('HWI00000003', 'SPP', 3);
            insert into Store_pihao_pici (GuidPiCi, pici_from, hw, spid, shl, pihao, sxrq) values
                ('P1', 'P1', 'HWI00000001', 'SPP', 1, 'A', '2040-01'), ('P2', 'P1', 'HWI00000003', 'SPP', 2, 'A', '2040-01'),
                ('P3', 'P3', 'HWI00000003', 'SPP', 1, 'A', '2040-01');)");
        const std::unique_ptr<WorkSheet> sheet = openAt(module, u"SPP"_s);
        sheet->lines().enter(u"pihao"_s, u"B"_s);
        // Typed without a dash, 204102 is kept as 2041-02.
        sheet->lines().enter(u"sxrq"_s, u"204102"_s);
        {
            const Answer done(
                u"批号“A” 在所有货位改为“B”；另一次进货的没有改，在%1\n批号“B” 有效期至在所有货位由“2040-01”改为“2041-02”"_s
                    .arg(sheets.value(u"select huowname from huoweizl where hw = 'HWI00000003'"_s)));
            press(u"Alt+S"_s);
        }
        // P2 at the other place has changed along with P1, though it was not on the sheet. P3
        // keeps the old number and date, which is what the message tells.
        QCOMPARE(sheets.value(u"select string_agg(concat_ws(' ', pihao, sxrq), ', ' order by GuidPiCi) "
                              "from Store_pihao_pici where spid = 'SPP'"_s),
            u"B 2041-02, B 2041-02, A 2040-01"_s);
        QVERIFY(sheet->close());
    }

    // The paid and the free boxes of a delivery have one number, whether it is typed once or for both.
    void numberOfADelivery()
    {
        // The batches have different pici_from values; what joins them is that both came with the
        // document JHA00099999.
        sheets.shop.database().runScript(R"(
            insert into spkfk (spid, spbh, spmch) values ('SPF', 'F', 'F');
            insert into hwsp (hw, spid, hwshl) values ('HWI00000001', 'SPF', 12);
            insert into Store_pihao_pici (GuidPiCi, pici_from, hw, spid, shl, pihao)
                values ('F1', 'F1', 'HWI00000001', 'SPF', 10, 'A'), ('F2', 'F2', 'HWI00000001', 'SPF', 2, 'A');
            insert into ywmxk (djbh, dj_sn, RowGuid, spid, GuidPiCi)
                values ('JHA00099999', 1, 'F1', 'SPF', 'F1'), ('JHA00099999', 2, 'F2', 'SPF', 'F2');)");
        const std::unique_ptr<WorkSheet> sheet = openAt(u"Frmupdate_pihao_pici"_s, u"SPF"_s);
        // Types the values into the lines from the top, saves, and returns the distinct numbers
        // with their dates. A single word in the result means that the two batches agree.
        const auto correct = [&](const QString &column, const QStringList &typed) {
            for (int line = 0; line < typed.size(); ++line) {
                sheet->lines().moveTo(line);
                sheet->lines().enter(column, typed.at(line));
            }
            const Answer done(u"在所有货位改为"_s);
            press(u"Alt+S"_s);
            return sheets.value(
                u"select string_agg(distinct pihao || sxrq, ' ') from Store_pihao_pici where spid = 'SPF'"_s);
        };
        // Typed in the first line alone, and the second follows. The date is an empty text here:
        // with null, the joined text would be null and the result empty.
        QCOMPARE(correct(u"pihao"_s, { u"B"_s }), u"B"_s);
        QCOMPARE(correct(u"pihao"_s, { u"C"_s, u"C"_s }), u"C"_s);
        // The date of the first line wins over that of the second.
        QCOMPARE(correct(u"sxrq"_s, { u"204101"_s, u"204102"_s }), u"C2041-01"_s); // one of them must be wrong
        QVERIFY(sheet->close());
    }

    // What has been counted on a sheet comes in line by itself when that is posted.
    void countedAlready()
    {
        // The counting sheet CPD7 isn't posted yet: it has 3 for the batch M1, of which there are
        // 4. Correcting the same difference by hand would book it twice when the sheet is posted.
        sheets.shop.database().runScript(R"(
            insert into spkfk (spid, spbh, spmch) values ('SPM', 'M', '0M'); -- the first by its name
            insert into hwsp (hw, spid, hwshl) values ('HWI00000001', 'SPM', 10);
            insert into Store_pihao_pici (GuidPiCi, hw, spid, shl, pihao) values
                ('M1', 'HWI00000001', 'SPM', 4, 'A'), ('M2', 'HWI00000001', 'SPM', 6, 'B');
            insert into Base_PanDian_New_hz (djbh, hw) values ('CPD7', 'HWI00000001');
            insert into Base_PanDian_New_mx (djbh, dj_sn, hw, spid, GuidPiCi, pihao)
                values ('CPD7', 1, 'HWI00000001', 'SPM', 'M1', 'A');
            update Base_PanDian_New_mx set shpshl = 3, IsNo_PanDian = '是' where djbh = 'CPD7';)");
        const std::unique_ptr<WorkSheet> sheet = sheets.open(u"Frmupdate_pihao_pici"_s);
        sheet->head().focusFirst();
        type(sheets.value(u"select huowname from huoweizl where hw = 'HWI00000001'"_s));
        press(u"Return, Alt+F"_s);
        type(u"M"_s);
        press(u"Return"_s);
        QTRY_COMPARE(sheet->key().value(u"spid").toString(), u"SPM"_s);
        // 3 + 7 is still the stock of 10, so the question about the sheet is what can stop the
        // save.
        for (const int line : { 0, 1 }) {
            sheet->lines().moveTo(line);
            sheet->lines().enter(u"shl"_s, line == 0 ? u"3"_s : u"7"_s);
        }
        const QString batches
            = u"select string_agg(trim_scale(shl)::text, ' ' order by pihao) from Store_pihao_pici where spid = 'SPM'"_s;
        {
            // N turns the save down: the database keeps 4 and 6, while the sheet keeps what was
            // typed.
            const Answer twice(u"盘点表 CPD7 已录入这种商品的差异"_s, u"N"_s);
            press(u"Alt+S"_s);
        }
        QCOMPARE(sheets.value(batches), u"4 6"_s);
        // Closing tries to save again and asks the same question; with Y it saves 3 and 7 and
        // closes.
        const Answer twice(u"仍要修改吗"_s, u"Y"_s);
        QVERIFY(sheet->close());
        QCOMPARE(sheets.value(batches), u"3 7"_s);
    }

    // The list waits for the place to be typed to its end.
    void placeByItsCode()
    {
        const std::unique_ptr<WorkSheet> sheet = sheets.open(u"Frmupdate_pihao_pici"_s);
        SideList &goods = SideList::of(*sheet);
        sheet->head().focusFirst();
        // The code is typed in small letters, and the field must then show the name of the place.
        type(sheets.value(u"select lower(hwbh) from huoweizl where huowname = '%1'"_s.arg(place)));
        press(u"Return"_s);
        QTRY_VERIFY(!goods.rows().isEmpty());
        QCOMPARE(sheet->head().text(u"huowname"), place);

        sheet->head().focusFirst();
        type(u"HW"_s); // the goods have just come
        // Time for a delayed read: it must neither complete nor replace the text that is still
        // being typed, nor empty the list.
        QTest::qWait(300);
        QCOMPARE(sheet->head().text(u"huowname"), u"HW"_s);
        QVERIFY(!goods.rows().isEmpty());
        // Return ends the typing, so an unknown place is reported now. The old goods stay, and the
        // field gets the focus back so that it can be corrected.
        const Answer none(u"没有货位“HW”"_s);
        press(u"Return"_s);
        QTest::qWait(50);
        QVERIFY(!goods.rows().isEmpty());
        QVERIFY(sheet->head().field(u"huowname")->widget()->hasFocus());
    }

    // What is typed into the window as it opens changes no batch.
    void looksForGoodsFirst()
    {
        const std::unique_ptr<WorkSheet> sheet = sheets.open(u"KuCun_PiCi_Xiugai"_s);
        // Nothing is focused first: keys typed into a fresh window must go to the search, which
        // leaves one article in the list.
        type(SideList::of(*sheet).rows().textAt(1, u"spbh"));
        press(u"Return"_s);
        QCOMPARE(SideList::of(*sheet).rows().count(), 1);
        QVERIFY(!sheet->lines().hasChanges());
    }

    // Clears the batches with a quantity of zero at one place. One that a sale still refers to
    // under another number has to stay.
    void emptyOnesRemoved()
    {
        const std::unique_ptr<WorkSheet> sheet = sheets.open(u"KuCun_PiCi_Xiugai"_s);
        const QString empty = u"select count(*) from Store_pihao_pici where shl = 0 and hw = 'HWI00000001'"_s;
        // N is empty and nothing refers to it, so it must go.
        sheets.shop.database().run(u"insert into Store_pihao_pici (GuidPiCi, hw, spid, shl, pihao) "
                                   "select 'N', 'HWI00000001', min(spid), 0, 'N' from spkfk"_s);
        // Renamed since it was sold, and on its way back.
        sheets.shop.database().run(u"insert into Store_pihao_pici (GuidPiCi, hw, spid, shl, pihao) "
                                   "select 'R', 'HWI00000001', min(spid), 0, 'new' from spkfk"_s);
        // The sale names the batch R, but with the number "old", while the batch is now called
        // "new".
        sheets.shop.database().run(u"insert into pos_mxls (lshh, plh, spid, hw, shl, GuidPiCi, pihao) "
                                   "select 'L', 1, min(spid), 'HWI00000001', -1, 'R', 'old' from spkfk"_s);
        QVERIFY(sheets.value(empty) != u"0");
        sheet->head().setText(u"huowname", sheets.value(u"select huowname from huoweizl where hw = 'HWI00000001'"_s));
        const Answer told(u":批次数量是零的批号清除完成"_s);
        // The action is found by its caption; if that changes, nothing is triggered and the count
        // below fails.
        for (QAction *const action : sheet->actions())
            if (action->text() == u"清除批次数量为零的批号")
                action->trigger();
        // Of the empty batches at this place just R is left.
        QCOMPARE(sheets.value(empty), u"1"_s);
        // The database itself refuses to delete R, so the clearing has to pass it over: one such
        // batch in its statement would make the whole fail.
        QVERIFY_THROWS_EXCEPTION(
            Refused, sheets.shop.database().run(u"delete from Store_pihao_pici where GuidPiCi = 'R'"_s));
    }
};

// Needs the full application, since the tests open windows and send keys to them.
QTEST_MAIN(BatchCorrectionsTest)
#include "BatchCorrectionsTest.moc"
