#include "client/stock/Stock.h"
#include "tests/client/worksheet/OpenSheets.h"

#include <QCheckBox>
#include <QTreeWidget>

// A sheet on its way through the three windows.
class CountSheetsTest : public QObject
{
    Q_OBJECT

private:
    OpenSheets sheets{ registerStock };
    const QString place = u"阴凉柜"_s;

private slots:
    void made()
    {
        const std::unique_ptr<WorkSheet> sheet = sheets.open(u"FrmPanDian_New"_s, u"PanDian_New"_s);
        type(u"没有的库"_s);
        {
            const Answer unknown(u"货位“没有的库”不存在"_s);
            press(u"Ctrl+G"_s);
        }
        press(u"Ctrl+A"_s);
        type(place);
        press(u"Esc"_s); // the list
        {
            const Answer told(u"获取盘点数据完成!"_s);
            press(u"Ctrl+G"_s);
        }
        QVERIFY(sheet->lines().count() > 2);
        picture(sheet.get(), u"new-count"_s);
        sheet->lines().sortBy({ { u"spbh"_s, Qt::DescendingOrder } });
        const QString first = sheet->lines().textAt(0, u"spbh");
        const Answer next(u"单据退出"_s, [] {
            picture(QApplication::activeModalWidget(), u"what-next"_s);
            {
                const Answer seen(u"打印预览"_s, [] {
                    picture(QApplication::activeModalWidget(), u"count-preview"_s);
                    press(u"Alt+Q"_s);
                });
                press(u"Shift+Tab, Return"_s);
            }
            press(u"Tab, Tab, Return"_s);
        });
        press(u"Alt+S"_s);
        QCOMPARE(sheets.value(u"select spbh from Base_PanDian_New_mx where dj_sn = 1"_s), first);
        QCOMPARE(sheet->head().text(u"huowname"), QString());
        QVERIFY(sheet->lines().isEmpty());
    }

    void madeForAShelf()
    {
        sheets.session.changeSetting(u"盘点控制"_s, u"盘点方式选择"_s, u"jwh"_s);
        const std::unique_ptr<WorkSheet> sheet = sheets.open(u"FrmPanDian_New"_s, u"PanDian_New"_s);
        type(place);
        press(u"Esc"_s);
        auto *const shelves = sheet->findChild<QTreeWidget *>();
        click(shelves->viewport(), shelves->visualItemRect(shelves->topLevelItem(1)).center());
        const QString shelf = sheets.value(u"select jwhName from Base_Info_jwh order by jwhName limit 1"_s);
        QCOMPARE(sheet->head().text(u"jwhName"), shelf);
        const Answer told(u"获取盘点数据完成!"_s);
        press(u"Ctrl+G"_s);
        QCOMPARE(QString::number(sheet->lines().count()),
            sheets.value(
                u"select count(*) from Store_pihao_pici join huoweizl using (hw) join jwh_vs_spid using (spid) "
                "join Base_Info_jwh using (jwhID) where huowname = '%1' and jwhName = '%2'"_s.arg(place, shelf)));
    }

    // 0 is a count, an emptied cell isn't. Closing saves.
    void counted()
    {
        const std::unique_ptr<WorkSheet> sheet = sheets.open(u"FrmPanDian_Input"_s);
        {
            const Answer chosen(u"提取盘点准备表"_s);
            press(u"Alt+O"_s);
        }
        const double first = sheet->lines().number(u"zhmshl");
        sheet->grid().setFocus();
        sheet->grid().setCurrentField(u"shpshl"_s);
        {
            const Answer refused(u"实盘数量 -12 不能小于零"_s);
            type(u"-12"_s);
            press(u"Return"_s);
        }
        sheets.shop.database().run(u"update Store_pihao_pici set pihao = 'RIGHT' where GuidPiCi = "
                                   "(select GuidPiCi from Base_PanDian_New_mx where dj_sn = 1)"_s);
        {
            const Answer told(u"已更正为“RIGHT”，请核对"_s);
            type(u"0"_s);
            press(u"Return"_s);
        }
        press(u"Return"_s); // that is right, too
        type(u"3"_s);
        press(u"Return"_s);
        type(u"4"_s);
        press(u"Return, Up"_s);
        press(u"F2, Del, Return"_s);
        type(u"9"_s);
        press(u"Alt+V"_s); // taken back

        // Scanned, counted, and back for the next scan.
        sheet->lines().moveTo(4);
        const QString barcode = sheet->lines().text(u"sptm"), next = sheet->lines().textAt(1, u"sptm");
        press(u"Alt+F"_s);
        type(barcode);
        press(u"Return"_s);
        typeByHand(u"5"_s);
        type(next); // without a key between
        press(u"Return"_s);
        QTRY_COMPARE(sheet->lines().text(u"sptm"), next);
        QTRY_VERIFY(!qobject_cast<QLineEdit *>(QApplication::focusWidget()));
        const QString code = sheet->lines().text(u"spbh");
        press(u"Alt+F"_s);
        typeByHand(u"zzz"_s); // isn't there, and found by its code
        press(u"Return, Alt+B"_s);
        typeByHand(code);
        press(u"Return"_s);
        type(u"3"_s);
        press(u"Return"_s);
        QCOMPARE(qobject_cast<QLineEdit *>(QApplication::focusWidget())->selectedText(), u"zzz"_s);
        const QString keeper = sheet->head().text(u"bgy");
        sheet->head().focus(*sheet->head().field(u"bgy"_s));
        type(barcode);
        press(u"Return"_s);
        QTRY_COMPARE(sheet->lines().text(u"sptm"), barcode);
        QTRY_VERIFY(!qobject_cast<QLineEdit *>(QApplication::focusWidget()));
        QCOMPARE(sheet->head().text(u"bgy"), keeper);
        QTest::qWait(20); // its last key goes up
        picture(sheet.get(), u"count"_s);
        {
            const Answer saved(u"盘点表保存成功!"_s);
            press(u"Alt+S"_s);
        }
        QCOMPARE(sheet->lines().text(u"sptm"), barcode); // what is typed next belongs there
        QVERIFY(sheet->close());
        QCOMPARE(sheets.value(u"select string_agg(dj_sn || ':' || shpshl, ' ' order by dj_sn) from Base_PanDian_New_mx "
                              "where IsNo_PanDian = '是'"_s),
            u"1:0 2:3 5:5"_s);
        QCOMPARE(sheets.value(u"select psshl from Base_PanDian_New_mx where dj_sn = 1"_s).toDouble(), first);
    }

    void countedByTwo()
    {
        Database second(sheets.shop.connection());
        Session colleague(second, sheets.ini, u"second"_s);
        const ModuleCall call{ .function = {}, .caption = {}, .parameter = {} };
        const std::unique_ptr<QWidget> theirs(sheets.modules.find(u"FrmPanDian_Input"_s)->make(colleague, call));
        const std::unique_ptr<WorkSheet> mine = sheets.open(u"FrmPanDian_Input"_s);
        const Values all{ { u"djbh"_s, sheets.value(u"select djbh from Base_PanDian_New_hz"_s) },
            { u"pdmx_all"_s, u"否"_s } };
        for (WorkSheet *const sheet : { static_cast<WorkSheet *>(theirs.get()), mine.get() })
            sheet->call(u"SBP_PanDian_Input_GetRecords"_s, all);
        static_cast<WorkSheet &>(*theirs).lines().enter(u"shpshl", u"6"_s);
        static_cast<WorkSheet &>(*theirs).settle();

        mine->grid().setFocus();
        mine->grid().setCurrentField(u"shpshl"_s);
        {
            const Answer no(u"已由别人录入 6，确定要改为 8 吗？"_s);
            type(u"8"_s);
            press(u"Return"_s);
        }
        press(u"Esc"_s);
        {
            const Answer yes(u"确定要改为 8 吗？"_s, u"Y"_s);
            type(u"8"_s);
            press(u"Return"_s);
        }
        press(u"Up, Alt+V"_s); // my own
        type(u"9"_s);
        press(u"Return"_s);
        QVERIFY(mine->close());
        QVERIFY(theirs->close()); // saved later, but counted earlier
        QCOMPARE(sheets.value(u"select shpshl from Base_PanDian_New_mx where dj_sn = 3"_s), u"9"_s);
        sheets.shop.database().run(u"delete from temp_PanDian_Input_Records"_s);
    }

    // A cashier finds what somebody else has counted and saved.
    void countedByAnother()
    {
        const User before = sheets.session.user();
        User cashier = before;
        cashier.name = u"陈静"_s;
        sheets.session.setUser(cashier);
        const std::unique_ptr<WorkSheet> sheet = sheets.open(u"FrmPanDian_Input"_s);
        {
            const Answer chosen(u"提取盘点准备表"_s, [] {
                QApplication::activeModalWidget()->findChild<QCheckBox *>(u"pdmx_all"_s)->setChecked(true);
                press(u"Alt+Z"_s);
            });
            press(u"Alt+O"_s);
        }
        sheet->lines().locate({ { u"dj_sn"_s, 3 } });
        QCOMPARE(sheet->lines().text(u"counted_by"), before.name);
        {
            const Answer no(u"已由王丽华录入 9，确定要改为 4 吗？"_s, u"Escape"_s);
            QVERIFY_THROWS_EXCEPTION(Refused, sheet->lines().enter(u"shpshl", u"4"_s));
        }
        {
            const Answer yes(u"已由王丽华录入 9，确定要改为 7 吗？"_s, u"Y"_s);
            sheet->lines().enter(u"shpshl", u"7"_s);
        }
        sheet->lines().enter(u"shpshl", u"8"_s); // her own
        QVERIFY(sheet->close());
        QCOMPARE(
            sheets.value(u"select concat(counted_by, shpshl) from Base_PanDian_New_mx where dj_sn = 3"_s), u"陈静8"_s);
        QCOMPARE(sheets.value(u"select count(*) from S_Logs where UserName = '陈静' "
                              "and UserOperation like '%王丽华录入 9，改为 7'"_s),
            u"1"_s);
        sheets.session.setUser(before);
    }

    // Somebody else was faster.
    void countedInVain()
    {
        const std::unique_ptr<WorkSheet> sheet = sheets.open(u"FrmPanDian_Input"_s);
        {
            const Answer chosen(u"提取盘点准备表"_s);
            press(u"Alt+O"_s);
        }
        sheet->grid().setFocus();
        sheet->grid().setCurrentField(u"shpshl"_s);
        type(u"7"_s);
        sheets.shop.database().run(u"update Base_PanDian_New_hz set is_zx = '是'"_s);
        {
            const Answer stays(u"已经记账"_s);
            QVERIFY(!sheet->close());
        }
        const Answer goes(u"没有保存，仍要退出吗？"_s, u"Y"_s);
        QVERIFY(sheet->close());
        sheets.shop.database().run(u"update Base_PanDian_New_hz set is_zx = '否'"_s);
        sheets.shop.database().run(u"delete from temp_PanDian_Input_Records"_s);
    }

    // The sheet is posted while its window still has counts: one gets on to the next sheet.
    void countedOn()
    {
        const std::unique_ptr<WorkSheet> sheet = sheets.open(u"FrmPanDian_Input"_s);
        {
            const Answer chosen(u"提取盘点准备表"_s);
            press(u"Alt+O"_s);
        }
        sheet->lines().enter(u"shpshl", u"7"_s);
        sheets.shop.database().runScript("update Base_PanDian_New_hz set is_zx = '是';"
                                         "insert into Base_PanDian_New_hz (djbh) values ('CPD2')");
        for (const QString &answer : { u"Escape"_s, u"Y"_s }) {
            QVERIFY(!sheet->lines().isEmpty());
            const Answer chosen(u"提取盘点准备表"_s);
            const Answer lost(u"仍要打开另一张盘点表吗"_s, answer);
            press(u"Alt+O"_s);
        }
        QCOMPARE(sheet->head().text(u"djbh"), u"CPD2"_s);
        QVERIFY(sheet->lines().isEmpty());
        QVERIFY(sheet->close());
        sheets.shop.database().runScript("delete from Base_PanDian_New_hz where djbh = 'CPD2';"
                                         "update Base_PanDian_New_hz set is_zx = '否';");
    }

    // All is counted, and then somebody deletes the sheet.
    void nothingLeftToCount()
    {
        sheets.shop.database().runScript("insert into Base_PanDian_New_hz (djbh) values ('AAA');"
                                         "insert into Base_PanDian_New_mx (djbh, dj_sn, spid, IsNo_PanDian, shpshl) "
                                         "values ('AAA', 1, 'S', '是', 1)");
        const std::unique_ptr<WorkSheet> sheet = sheets.open(u"FrmPanDian_Input"_s);
        const auto open = [](bool all) {
            const Answer chosen(u"提取盘点准备表"_s, [all] {
                QApplication::activeModalWidget()->findChild<QCheckBox *>(u"pdmx_all"_s)->setChecked(all);
                press(u"Alt+Z"_s);
            });
            press(u"Alt+O"_s);
        };
        open(false);
        QVERIFY(sheet->lines().isEmpty());
        QVERIFY(sheet->grid().emptyText().contains(u"已经全部盘点"));
        open(true);
        QCOMPARE(sheet->lines().count(), 1);
        sheets.shop.database().run(u"delete from Base_PanDian_New_hz where djbh = 'AAA'"_s);
        const Answer gone(u"盘点表 AAA 已被删除"_s);
        press(u"Alt+S"_s);
        QTest::qWait(10);
        sheets.shop.database().runScript("delete from Base_PanDian_New_mx where djbh = 'AAA';"
                                         "delete from temp_PanDian_Input_Records where djbh = 'AAA'");
    }

    void posted()
    {
        const std::unique_ptr<WorkSheet> sheet = sheets.open(u"FrmPanDian_Tally"_s, u"PanDian_Tally"_s);
        {
            const Answer chosen(u"提取录入盘点表"_s);
            press(u"Alt+O"_s);
        }
        QCOMPARE(sheet->lines().count(), 4);
        picture(sheet.get(), u"count-posting"_s);
        {
            const Answer half(u"还有 17 行没有盘点"_s, u"Escape"_s);
            press(u"Alt+S"_s);
        }
        QCOMPARE(sheets.value(u"select count(*) from splsk where djbs = 'CPD'"_s), u"0"_s);
        const Answer half(u"还有 17 行没有盘点"_s, u"Y"_s);
        const Answer next(u"单据记账退出"_s, u"Tab, Tab, Return"_s);
        press(u"Alt+S"_s);
        QCOMPARE(sheets.value(u"select is_zx from Base_PanDian_New_hz"_s), u"是"_s);
        QCOMPARE(sheets.value(u"select zhy from splsk where djbs = 'CPD' and dj_sn = 3"_s), u"盘点记账，盘点人 陈静"_s);
        QTRY_VERIFY(sheet->isHidden());
    }

    void deleted()
    {
        sheets.shop.database().runScript(
            "insert into Base_PanDian_New_hz (djbh) values ('CPD1');"
            "insert into Base_PanDian_New_mx (djbh, dj_sn, IsNo_PanDian, counted_by) values ('CPD1', 1, '是', '陈静')");
        const std::unique_ptr<WorkSheet> sheet = sheets.open(u"FrmPanDian_Input"_s);
        const Answer listed(u"删除盘点准备表"_s, [] {
            const Answer theirs(u"盘点表 CPD1 有陈静已录入的 1 行"_s, u"Y"_s);
            const Answer sure(u"确定要删除盘点表 CPD1"_s, u"Tab, Return"_s);
            const Answer told(u"盘点表删除成功!"_s);
            press(u"Alt+Z"_s);
            QTest::qWait(10);
            press(u"Esc"_s);
        });
        press(u"Alt+D"_s);
        QCOMPARE(sheets.value(u"select count(*) from Base_PanDian_New_hz"_s), u"1"_s); // the posted one
    }
};

QTEST_MAIN(CountSheetsTest)
#include "CountSheetsTest.moc"
