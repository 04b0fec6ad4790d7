#include "client/stock/Stock.h"
#include "tests/client/worksheet/OpenSheets.h"

class ShortagesTest : public QObject
{
    Q_OBJECT

private:
    OpenSheets sheets{ registerStock };
    QString goods = sheets.value(u"update spkfk set zhongbaozhuang = 10 "
                                 "where spbh = (select min(spbh) from spkfk where beactive = '是') returning spbh"_s);

    void typeLine(const QString &quantity)
    {
        type(goods);
        press(u"Return"_s);
        type(quantity);
        press(u"Return"_s);
    }
    void run(const WorkSheet &sheet, const QString &command)
    {
        for (QAction *const action : sheet.actions())
            if (action->text() == command)
                action->trigger();
        QTest::qWait(10);
    }
    QString posted() { return sheets.value(u"select count(*) from SmartStockoutRegisterMaster"_s); }
    QString kept() { return sheets.value(u"select count(*) from temp_StockoutRegisterDetail"_s); }

private slots:
    void keyed()
    {
        const User nobody = sheets.session.user();
        User user = nobody;
        user.department = u"零售部"_s;
        user.name = u"方晓雯"_s;
        sheets.session.setUser(user);
        const auto asBefore = qScopeGuard([&] { sheets.session.setUser(nobody); });
        const std::unique_ptr<WorkSheet> sheet = sheets.open(u"frmSmartStockOutGoodsList"_s);
        QCOMPARE(sheet->head().text(u"bm") + sheet->head().text(u"ywy"), u"零售部方晓雯"_s);
        press(u"Return"_s);
        typeLine(u"20"_s);
        {
            const Answer warned(u"报货数量不是中包装整数倍"_s);
            typeLine(u"25"_s);
            QTest::qWait(10);
        }
        picture(sheet.get(), u"shortages"_s);
        QCOMPARE(kept(), u"2"_s);
        sheets.value(u"update spkfk set zhongbaozhuang = 0 where spbh = '%1' returning spbh"_s.arg(goods));
        typeLine(u"7"_s); // comes in no packs
        sheets.value(u"update spkfk set zhongbaozhuang = 10 where spbh = '%1' returning spbh"_s.arg(goods));
        for (const QString &column : { u"spmch"_s, u"zjm"_s, u"spbh"_s }) {
            const QString called = sheets.value(u"select %1 from spkfk where spbh = '%2'"_s.arg(column, goods));
            press(u"Alt+F, Ctrl+A"_s);
            type(called);
            press(u"Return"_s);
            QCOMPARE(sheet->lines().count(), 3);
        }

        const Answer sure(u"确定要记账吗？"_s, u"Tab, Return"_s);
        const Answer told(u"单据记账保存完成"_s);
        press(u"Alt+W"_s);
        QVERIFY(sheet->head().text(u"djbh").startsWith(u"MDJ"));
        QCOMPARE(posted(), u"1"_s);
        QCOMPARE(kept(), u"0"_s);

        const Answer listed(u"删除缺货登记单"_s, [] {
            const Answer sure(u"确定要删除单据"_s, u"Tab, Return"_s);
            const Answer told(u"单据删除成功!"_s);
            press(u"Alt+D"_s);
            QTest::qWait(10);
            press(u"Esc"_s);
        });
        run(*sheet, u"删除作废单据"_s);
        QCOMPARE(posted(), u"0"_s);
        sheet->close(); // there is nothing to ask about
    }

    void packs()
    {
        const std::unique_ptr<WorkSheet> sheet = sheets.open(u"frmSmartStockOutGoodsList"_s);
        press(u"Alt+A"_s);
        typeLine(u"20"_s);
        Dataset &line = sheet->lines();
        line.first();
        const auto typed = [&](const QString &column, const QString &number) {
            line.enter(column, number);
            return line.text(u"bhshl") + u" = "_s + line.text(u"zhongbaoshl") + u" x "_s + line.text(u"zhongbaozhuang");
        };
        QCOMPARE(typed(u"zhongbaozhuang"_s, u"8"_s), u"20 = 2.5 x 8"_s);
        QCOMPARE(typed(u"zhongbaoshl"_s, u"3"_s), u"24 = 3 x 8"_s);
        QCOMPARE(typed(u"bhshl"_s, u"16"_s), u"16 = 0 x 8"_s);
        line.settle();
        const Answer dropped(u"缺货登记单还有1行没有保存"_s, u"Tab, Return"_s);
        QVERIFY(sheet->close());
    }

    void leftWithHalfAName()
    {
        const std::unique_ptr<WorkSheet> sheet = sheets.open(u"frmSmartStockOutGoodsList"_s);
        press(u"Alt+A"_s);
        type(u"01"_s);
        {
            const Answer asked(u"“01”还没有选定\n没有保存，仍要退出吗？"_s, u"N"_s);
            QVERIFY(!sheet->close());
        }
        QCOMPARE(sheet->grid().findChild<QLineEdit *>()->text(), u"01"_s);
        const Answer leaves(u"没有保存，仍要退出吗？"_s, u"Y"_s);
        QVERIFY(sheet->close());
    }

    void scannedOverTheQuantity()
    {
        const std::unique_ptr<WorkSheet> sheet = sheets.open(u"frmSmartStockOutGoodsList"_s);
        press(u"Alt+A"_s);
        type(goods);
        press(u"Return"_s);
        typeByHand(u"20"_s);
        type(sheets.value(u"select sptm from spkfk where spbh = '01020001'"_s));
        press(u"Return"_s);
        QTRY_COMPARE(sheet->lines().text(u"spbh"), u"01020001"_s);
        QCOMPARE(sheet->lines().count(), 2);
        QCOMPARE(sheet->lines().textAt(0, u"bhshl"), u"20"_s);
        QTest::qWait(20); // its last key goes up
        press(u"Esc"_s);
        const Answer dropped(u"缺货登记单还有1行没有保存"_s, u"Tab, Return"_s);
        QVERIFY(sheet->close());
    }

    void scannedOverAWrongDepartment()
    {
        const std::unique_ptr<WorkSheet> sheet = sheets.open(u"frmSmartStockOutGoodsList"_s);
        const QString code = sheets.value(u"select sptm from spkfk where spbh = '01020001'"_s);
        typeByHand(u"xx"_s);
        {
            const Answer once(u"xx"_s);
            type(code);
            press(u"Return"_s);
            QTest::qWait(300);
        }
        QCOMPARE(sheet->lines().text(u"spbh"), u"01020001"_s);
        const Answer lacksQuantity(u"报货数量不能为零"_s), leaves(u"没有保存"_s, u"Tab, Return"_s);
        QVERIFY(sheet->close());
    }

    // The program ended while it was being written.
    void abandoned()
    {
        {
            const std::unique_ptr<WorkSheet> sheet = sheets.open(u"frmSmartStockOutGoodsList"_s);
            type(u"cgb"_s); // its mnemonic
            press(u"Return, Alt+A"_s);
            typeLine(u"20"_s);
        }
        const std::unique_ptr<WorkSheet> sheet = sheets.open(u"frmSmartStockOutGoodsList"_s);
        QCOMPARE(sheet->head().text(u"bm"), u"采购部"_s);
        QCOMPARE(sheet->lines().textAt(0, u"spbh"), goods);
        const Answer dropped(u"缺货登记单还有1行没有保存"_s, u"Tab, Return"_s);
        QVERIFY(sheet->close());
        QCOMPARE(kept(), u"0"_s);
    }

    // What was typed goes only after a question; a draft can be taken up again.
    void closed()
    {
        std::unique_ptr<WorkSheet> sheet = sheets.open(u"frmSmartStockOutGoodsList"_s);
        sheet->head().setText(u"bm", u"采购部"_s);
        press(u"Alt+A"_s);
        typeLine(u"10"_s);
        {
            const Answer stays(u"缺货登记单还有1行没有保存"_s);
            QVERIFY(!sheet->close());
        }
        {
            const Answer sure(u"确定要临时保存临时缺货登记单吗？"_s, u"Tab, Return"_s);
            press(u"Alt+S"_s);
        }
        QCOMPARE(kept(), u"0"_s);
        QVERIFY(sheet->close());

        sheet = sheets.open(u"frmSmartStockOutGoodsList"_s);
        const auto takeDraft = [&] {
            const Answer chosen(u"缺货登记草稿主表"_s);
            run(*sheet, u"提取草稿"_s);
        };
        takeDraft();
        QCOMPARE(sheet->head().text(u"bm"), u"采购部"_s);
        QCOMPARE(sheet->lines().count(), 1);
        {
            const Answer refused(u"此单据已经被打开"_s);
            takeDraft();
        }
        QVERIFY(sheet->close()); // the draft has it all
        QCOMPARE(kept(), u"0"_s);
    }
};

QTEST_MAIN(ShortagesTest)
#include "ShortagesTest.moc"
