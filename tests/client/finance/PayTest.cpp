/*
 * Follows the pay of staff from the pay master to monthly sheets, with real keys in the windows
 * and SQL to prepare and check. The slots share one database and depend on their order: master()
 * enters the first employee, sheetOfTheMonth() pays her for the current month, earlierMonth()
 * makes a second sheet that must not count the same sales again, and successor() lets her leave
 * and hands on her number. What one slot changes in the pay master, such as the base pay, holds
 * for those after it.
 */
#include "client/basedata/MasterList.h"
#include "client/finance/Finance.h"
#include "tests/client/worksheet/OpenSheets.h"

#include <QLabel>

// A month's pay: staff on the pay master, the sheet with their shares in the sales, opened at one place only.
class PayTest : public QObject
{
    Q_OBJECT

private:
    OpenSheets shop{ registerFinance };
    // A statement that only changes rows ends in "returning 1" in this class, so that it has a
    // value to give.
    QString value(const QString &sql) { return shop.value(sql); }

    // The first of the staff who isn't there yet.
    void addToMaster()
    {
        const ModuleCall call{ .function = {}, .caption = {}, .parameter = u"DAT_ZhiYuan_Pay"_s };
        const std::unique_ptr<QWidget> window(shop.modules.find(u"FrmInfo_ZhiYuan_Pay"_s)->make(shop.session, call));
        window->resize(1170, 603);
        window->show();
        QVERIFY(QTest::qWaitForWindowActive(window.get()));
        // Two dialogs follow each other after Alt+A: the choice of an employee, then the entry of
        // her pay.
        const Answer chosen(u"职员信息管理"_s), entered(u"信息快速录入维护"_s, [] {
            picture(QApplication::activeModalWidget(), u"pay-entry"_s);
            {
                // Saved without a base pay, the form complains and stays open, so that 3000 can be
                // typed into it afterwards.
                const Answer missing(u"基本工资:不允许为空"_s);
                press(u"Ctrl+S"_s);
            }
            type(u"3000"_s);
            press(u"Ctrl+S"_s);
        });
        press(u"Alt+A"_s);
        picture(window.get(), u"pay-master"_s);
    }

private slots:
    void master()
    {
        addToMaster();
        // Joined by number and by name, so a row with the name of somebody else wouldn't count.
        QCOMPARE(
            value(
                u"select count(*) from DAT_ZhiYuan_Pay p join S_Info_ZhiYuan s on s.ZhyID = p.ZhyID and s.ZhyName = p.ZhyName"_s),
            u"1"_s);
    }

    void sheetOfTheMonth()
    {
        // Round figures to reckon with below: 3000 + 200 is the total pay, and 350.50 goes off it
        // for the real pay.
        value(u"update DAT_ZhiYuan_Pay set BasePay = 3000, Allowance = 200, SocialInsurance = 350.5 returning 1"_s);
        // A sale of today, credited to her by name; ywy holds no number.
        value(
            u"insert into splsk (plh, ywy, rq, xshje) select 'Z1', ZhyName, '%1', 1234.56 from DAT_ZhiYuan_Pay returning 1"_s
                .arg(shop.session.today()));
        const auto sheet = shop.open(u"FrmInfo_ZhiYuan_PaySheet"_s);
        {
            // The dialog proposes the current month, which is accepted as it stands.
            const Answer made(u"生成当月工资表"_s, [] {
                picture(QApplication::activeModalWidget(), u"pay-generate"_s);
                press(u"Alt+Z"_s);
                QTest::qWait(150);
            });
            press(u"Alt+A"_s);
        }
        QCOMPARE(sheet->lines().count(), 1);
        QCOMPARE(sheet->lines().number(u"TotalPay"), 3200.0);
        // The rate is in percent: 1234.56 * 2 / 100 = 24.69, so the total becomes 3200 + 24.69 =
        // 3224.69, and less 350.50 it is 2874.19.
        sheet->lines().enter(u"TiChengRate", 2); // a share in this month's sales
        // An emptied amount counts as nothing; it must not empty the total as well.
        sheet->lines().enter(u"OtherAdd", QString());
        sheet->lines().post(); // she may print it now
        QCOMPARE(sheet->lines().number(u"TotalPay"), 3224.69);
        QCOMPARE(sheet->lines().number(u"RealPay"), 2874.19);
        // Opened before the sheet is saved and used only after it, so this window has to learn of
        // the number later. It also takes the keyboard, which the next lines give back to the
        // first one.
        const auto shares = shop.open(u"FrmInfo_ZhiYuan_PaySheet_xishu"_s);
        sheet->activateWindow();
        QVERIFY(QTest::qWaitForWindowActive(sheet.get()));
        sheet->grid().setFocus();
        sheet->grid().setCurrentField(u"OtherAdd"_s);
        type(u"100"_s); // still being typed when it is saved
        // Alt+S must take over the cell that is still being edited: 2874.19 + 100 = 2974.19.
        const Answer sure(u"确定要保存工资表吗？"_s, u"Alt+O"_s);
        press(u"Alt+S"_s);
        QCOMPARE(value(u"select RealPay::numeric(14, 2) from DAT_ZhiYuan_PaySheetDetail"_s), u"2974.19"_s);
        picture(sheet.get(), u"pay-sheet"_s);
        sheet->grid().setFocus();
        sheet->grid().setCurrentField(u"OtherAdd"_s);
        type(u"200"_s); // or printed
        {
            // The preview too must see the typed 200 in place of the 100: 2874.19 + 200 = 3074.19.
            // It is not saved by this.
            const Answer printed(u"打印预览"_s, [&] {
                QCOMPARE(sheet->lines().number(u"RealPay"), 3074.19);
                QWidget *const preview = QApplication::activeModalWidget();
                picture(preview, u"pay-print"_s);
                // This text would stand in the place of a field that the template names and the
                // sheet doesn't have.
                for (const QLabel *const label : preview->findChildren<QLabel *>())
                    QVERIFY2(!label->text().contains(u"没有这个字段或变量"), qPrintable(label->text()));
                press(u"Escape"_s);
            });
            press(u"Alt+V"_s);
        }
        shares->head().setText(u"Remark", u"年终"_s); // its window knows no number yet
        shares->save();
        // A count of 1 shows that the second window has saved into the sheet that exists instead
        // of making another.
        QCOMPARE(value(u"select count(*) || max(Remark) from DAT_ZhiYuan_PaySheetMaster"_s), u"1年终"_s);

        const QString number = value(u"select djbh from DAT_ZhiYuan_PaySheetMaster"_s);
        {
            // Making the same month once more is turned down with the number of the sheet that is
            // there. The dialog stays open after the message, hence the second Escape, and the
            // window keeps its sheet.
            const Answer made(u"生成当月工资表"_s, [&] {
                {
                    const Answer saved(number + u" 已经保存"_s, u"Escape"_s);
                    press(u"Alt+Z"_s);
                }
                press(u"Escape"_s);
            });
            sheet->activateWindow();
            QVERIFY(QTest::qWaitForWindowActive(sheet.get()));
            press(u"Alt+A"_s);
        }
        QCOMPARE(sheet->head().text(u"djbh"), number);
        // A connection of its own plays the other workstations, told apart by clientid alone. As
        // long as the window has the sheet open, nobody else gets it.
        Database another(shop.shop.connection());
        const auto openAt = [&](const QString &workstation) {
            another.call(u"SPZhiYuan_PaySheetEdit"_s, { { u"clientid"_s, workstation }, { u"djbh"_s, number } });
        };
        QVERIFY_THROWS_EXCEPTION(Refused, openAt(u"other"_s));
        // The 200 typed for the preview has not been saved, so closing asks about that one line.
        const Answer changed(u"还有1行没有保存"_s, u"Alt+Y"_s);
        sheet->close();
        openAt(u"other"_s);
        openAt(u"third"_s); // the other one has no client any more
        // The rows of the second workstation went when the third took the sheet over.
        QCOMPARE(value(u"select string_agg(clientid, ' ') from temp_ZhiYuan_PaySheetDetail"_s), u"third"_s);
    }

    // November's sheet, made later: it pays for the days that it names, and is found again.
    void earlierMonth()
    {
        // On the last day of the month on purpose: whether the sheet ends on the 30th or the 29th
        // decides if this sale is paid.
        value(
            u"insert into splsk (plh, ywy, rq, xshje) select 'Z2', ZhyName, '2026-11-30', 100 from DAT_ZhiYuan_Pay returning 1"_s);
        const auto sheet = shop.open(u"FrmInfo_ZhiYuan_PaySheet"_s);
        {
            const Answer made(u"生成当月工资表"_s, [] {
                type(u"2026-11"_s);
                press(u"Return"_s);
                picture(QApplication::activeModalWidget(), u"pay-november"_s);
                press(u"Alt+Z"_s);
                QTest::qWait(150);
            });
            press(u"Alt+A"_s);
        }
        QCOMPARE(sheet->head().text(u"PaySheetName"), u"2026-11月工资表"_s);
        // Of her sales just this one falls in November; the 1234.56 of the other sheet stays out.
        QCOMPARE(sheet->lines().number(u"SaleMoney"), 100.0);
        sheet->lines().enter(u"TiChengRate", 2);
        sheet->lines().post();
        // Sets the last day that the sheet pays for and saves it, as the user would.
        const auto saveUntil = [&](const QString &day) {
            sheet->head().focus(*sheet->head().field(u"EndDate"));
            type(day);
            const Answer sure(u"确定要保存工资表吗？"_s, u"Alt+O"_s);
            press(u"Alt+S"_s);
        };
        {
            const Answer twice(u"不要重复计算"_s); // what she has sold today is in the other sheet
            saveUntil(shop.session.today());
        }
        // Ending a day earlier leaves out the sale of the 30th, so the sheet's sales are worked
        // out anew and fall from 100 to 0.
        saveUntil(u"2026-11-29"_s);
        QCOMPARE(value(u"select EndDate || ' ' || SaleMoney::integer from DAT_ZhiYuan_PaySheetMaster "
                       "join DAT_ZhiYuan_PaySheetDetail using (djbh) where PaySheetMonth = '2026-11'"_s),
            u"2026-11-29 0"_s);
        // The list has the sheets of both months; Down goes on to November's.
        const Answer found(u"员工工资表主表"_s, u"Down, Return"_s);
        sheet->close();
        const auto again = shop.open(u"FrmInfo_ZhiYuan_PaySheet"_s);
        press(u"Alt+E"_s);
        QCOMPARE(again->head().text(u"PaySheetMonth"), u"2026-11"_s);

        const Values twice{ { u"clientid"_s, u"twice"_s }, { u"PaySheetMonth"_s, u"2026-11"_s },
            { u"PaySheetName"_s, QString() }, { u"StartDate"_s, u"2026-11-01"_s }, { u"EndDate"_s, u"2026-11-30"_s } };
        // Working rows for a month that already has a sheet can be made, but saving them is
        // refused. Both procedures get the same values, and no window is involved that could have
        // stopped it earlier.
        shop.shop.database().call(u"SPZhiYuan_PaySheetCreate"_s, twice);
        QVERIFY_THROWS_EXCEPTION(Refused, shop.shop.database().call(u"SPZhiYuan_PaySheetSave"_s, twice));
    }

    // Whoever comes after her gets her number; she is on the sheet of the month in which she left, and on no later one.
    void successor()
    {
        const QString left = value(u"select ZhyID from DAT_ZhiYuan_Pay"_s);
        // Changed with the staff only; the pay master must follow by itself.
        value(u"update S_Info_ZhiYuan set suoshubumen = '仓储部' where ZhyID = '%1' returning 1"_s.arg(left));
        QCOMPARE(value(u"select suoshubumen from DAT_ZhiYuan_Pay"_s), u"仓储部"_s);
        // She leaves on 5 October 2026 and her code is replaced, which frees it for somebody else.
        value(u"update S_Info_ZhiYuan set ZhyCode = 'DEL1', beactive = '清', LastModifyDateTime = '2026-10-05' "
              "where ZhyID = '%1' returning 1"_s.arg(left));
        // The first by name of those still active gets the code that the pay master has for her.
        value(u"update S_Info_ZhiYuan set ZhyCode = (select ZhyCode from DAT_ZhiYuan_Pay) where ZhyID = "
              "(select ZhyID from S_Info_ZhiYuan where beactive = '是' order by ZhyName limit 1) returning 1"_s);
        addToMaster();
        // October has two people, as she still worked in the first days of it, and November has
        // the successor alone. Both rounds use the same clientid: were the rows of October left
        // behind, the second count would be 3. Day 28 exists in every month, so the same ending
        // serves for both.
        for (const auto &[month, people] : { std::pair{ u"2026-10"_s, u"2"_s }, { u"2026-11"_s, u"1"_s } }) {
            shop.shop.database().call(u"SPZhiYuan_PaySheetCreate"_s,
                { { u"clientid"_s, u"later"_s }, { u"PaySheetMonth"_s, month }, { u"PaySheetName"_s, QString() },
                    { u"StartDate"_s, month + u"-01"_s }, { u"EndDate"_s, month + u"-28"_s } });
            QCOMPARE(value(u"select count(*) from temp_ZhiYuan_PaySheetDetail where clientid = 'later'"_s), people);
        }
    }
};

QTEST_MAIN(PayTest)
#include "PayTest.moc"
