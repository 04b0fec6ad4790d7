#include "client/stock/Stock.h"
#include "client/worksheet/SheetPages.h"
#include "tests/client/worksheet/OpenSheets.h"

#include <QFile>

// From the sale that empties the shelf to the order.
class ReplenishmentTest : public QObject
{
    Q_OBJECT

private:
    OpenSheets sheets{ registerStock };
    const QString goods = u"01110008"_s;
    std::unique_ptr<QWidget> centre;

    WorkSheet &page(int number)
    {
        QTabWidget &pages = static_cast<SheetPages &>(*centre).pages();
        pages.setCurrentIndex(number);
        pages.currentWidget()->setFocus();
        return static_cast<WorkSheet &>(*pages.currentWidget());
    }
    QString listed()
    {
        return sheets.value(
            u"select string_agg(concat_ws(' ', spbh, trim_scale(bhshl), OrderGoodsState), ',' order by spbh) "
            "from SmartQuoteGoodsSumList"_s);
    }

private slots:
    void initTestCase()
    {
        QFile till(TestShop::checkout(u"tests/database/posting/till.sql"_s));
        QVERIFY(till.open(QFile::ReadOnly));
        sheets.shop.database().runScript(till.readAll());
        sheets.shop.database().runScript(R"(
            update spkfk set kcxx = 0, kcsx = 0;
            update spkfk set kcxx = (select kcshl from spkfjc f where f.spid = spkfk.spid) where spbh = '01110008';
            insert into Chain_Info_FenDian (fdID, fdbs, fdmch) values ('F2', 'BBB', '二店');)");
        const ModuleCall call{ .function = {}, .caption = {}, .parameter = {} };
        centre.reset(sheets.modules.find(u"FrmSmartQuoteGoods"_s)->make(sheets.session, call));
        centre->resize(1170, 640);
        centre->show();
        QVERIFY(QTest::qWaitForWindowActive(centre.get()));
    }

    void warned()
    {
        sheets.shop.database().runScript("select scan(b, '01110008', 3), pay(b) from open_bill() b;");
        WorkSheet &sheet = page(2);
        {
            const Answer told(u"库存上下限预警明细生成成功"_s);
            press(u"Alt+G"_s);
            QTRY_COMPARE(sheet.lines().count(), 1);
        }
        QCOMPARE(sheet.lines().text(u"spbh"), goods);
        picture(centre.get(), u"warnings"_s);
        const double wanted = sheet.lines().number(u"bhshl");
        QVERIFY(wanted >= 3);
        {
            const Answer told(u"报货成功"_s);
            press(u"Alt+W"_s);
        }
        QCOMPARE(listed(), u"%1 %2 1未订货"_s.arg(goods).arg(wanted));

        // Again, line by line: it is on the list already, and isn't ordered twice.
        {
            const Answer told(u"库存上下限预警明细生成成功"_s);
            press(u"Alt+G"_s);
            QTRY_COMPARE(sheet.lines().count(), 1);
        }
        const Answer known(u"已经报货或订货，现在共 %1"_s.arg(wanted));
        press(u"F7"_s);
        QCOMPARE(listed(), u"%1 %2 1未订货"_s.arg(goods).arg(wanted));
        QVERIFY(sheet.lines().isEmpty());
    }

    void reported()
    {
        sheets.shop.database().runScript(R"(
            delete from SmartQuoteGoodsSumList;
            insert into temp_StockoutRegisterDetail (GuidLock, dj_sn, RowGuid, spid, spbh, spmch, bhshl)
            select 'L', row_number() over (), spbh, spid, spbh, spmch, 10 from spkfk where spbh in ('01110008', '01110006');
            select SPSmart_StockOutGoodsBillTally('L', '', '', '', '', '', '');)");
        WorkSheet &sheet = page(1);
        const auto take = [&] {
            const Answer chosen(u"选择缺货登记单"_s, [] { press(u"Space, Return"_s); });
            press(u"Alt+T"_s);
        };
        take();
        QCOMPARE(sheet.lines().count(), 2);
        picture(centre.get(), u"reported"_s);
        press(u"Alt+W"_s);
        QCOMPARE(sheet.lines().count(), 0);
        QCOMPARE(listed(), u"01110006 10 1未订货,01110008 10 1未订货"_s);
        QCOMPARE(sheets.value(u"select string_agg(is_zx, '') from SmartStockoutRegisterMaster"_s), u"是"_s);

        // A colleague orders what is still on an open list.
        sheets.shop.database().run(u"update SmartStockoutRegisterMaster set is_zx = '否'"_s);
        const Answer told(u"已由别人报货"_s);
        const Answer chosen(u"选择缺货登记单"_s, [this] {
            sheets.shop.database().run(u"update SmartStockoutRegisterMaster set is_zx = '是'"_s);
            press(u"Space, Return, Esc"_s);
        });
        press(u"Alt+T"_s);
    }

    // By hand: one more goods, its supplier, what was paid for it before; on its way, and off the list.
    void edited()
    {
        sheets.shop.database().run(u"update SmartQuoteGoodsSumList set kcshl = -1"_s);
        WorkSheet &sheet = page(0);
        QCOMPARE(sheet.lines().count(), 2); // what the other pages have put there
        QVERIFY(sheet.lines().number(u"kcshl") >= 0); // as it is by now
        {
            int asked = 0;
            const auto add = [&asked] {
                if (asked++ == 0)
                    type(u"01110005"_s);
                press(asked == 1 ? u"Return"_s : u"Esc"_s);
            };
            const Answer first(u"智能报货增加商品"_s, add), second(u"智能报货增加商品"_s, add);
            press(u"Alt+A"_s);
        }
        QCOMPARE(sheet.lines().text(u"spbh"), u"01110005"_s);
        sheet.grid().setFocus();
        sheet.grid().setCurrentField(u"bhshl"_s);
        type(u"12"_s);
        press(u"Return"_s);
        const QString partner
            = sheets.value(u"select danwbh from mchk where beactive = '是' and dwbh <> 'DWI00010000' limit 1"_s);
        type(partner);
        press(u"Return"_s);
        QCOMPARE(
            sheets.value(u"select trim_scale(bhshl) || dwmch from SmartQuoteGoodsSumList where spbh = '01110005'"_s),
            u"12"_s + sheets.value(u"select dwmch from mchk where danwbh = '%1'"_s.arg(partner)));

        sheet.lines().locate({ { u"spbh"_s, u"01110005"_s } });
        const auto command = [&sheet](const QString &caption) {
            for (QAction *const action : sheet.findChildren<QAction *>())
                if (action->text() == caption)
                    action->trigger();
        };
        {
            const Answer history(u"商品历史进价查询"_s, u"Esc"_s);
            command(u"商品账页查询"_s);
        }
        press(u"F8"_s);
        QVERIFY(listed().contains(u"01110005 12 2已在途"));
        sheet.grid().selectAll();
        press(u"F8"_s);
        QCOMPARE(listed().count(u"2已在途"_s), 3);
        command(u"恢复未订货状态"_s); // they are still selected
        QCOMPARE(listed().count(u"1未订货"_s), 3);
        sheets.shop.database().run(
            u"update SmartQuoteGoodsSumList set OrderGoodsState = '3已入库' where spbh = '01110005'"_s);
        {
            const Answer changed(u"修改"_s);
            press(u"F8"_s);
        }
        sheet.lines().locate({ { u"spbh"_s, u"01110005"_s } });
        sheet.grid().setFocus();
        sheet.grid().setCurrentField(u"bhshl"_s);
        type(u"31"_s);
        press(u"Return"_s);
        sheet.settle(); // each line is stored when it is left, as before
        QVERIFY(listed().contains(u"01110005 31 3已入库"));
        press(u"Alt+R"_s);
        sheet.lines().locate({ { u"spbh"_s, u"01110005"_s } });
        command(u"删除商品"_s);
        QVERIFY(!listed().contains(u"01110005"));
    }

    void requested()
    {
        WorkSheet &sheet = page(0);
        press(u"Alt+R"_s);
        const auto haveAnotherShop = [this](const QString &yes) {
            sheets.shop.database().run(
                u"update Chain_Info_FenDian set beactive = :yes where fdbs = 'BBB'"_s, { { u"yes"_s, yes } });
        };
        haveAnotherShop(u"否"_s);
        {
            const Answer orders(u"请向供应商订货：在“采购订单”里点“提取报货商品”"_s);
            press(u"Alt+P"_s);
        }
        haveAnotherShop(u"是"_s);
        const Answer dialog(u"分店请货单"_s, [] {
            {
                const Answer imported(u"已导入 2 种请货商品"_s);
                press(u"Alt+I"_s);
            }
            type(u"采购部"_s);
            press(u"Return"_s);
            type(u"陆子安"_s);
            press(u"Return"_s);
            type(u"二店"_s);
            picture(QApplication::activeModalWidget(), u"requisition"_s);
            const Answer posted(u"单据记账成功！"_s);
            press(u"Alt+W"_s);
            QTest::qWait(10);
        });
        press(u"Alt+P"_s);
        QCOMPARE(sheets.value(u"select string_agg(spbh || ' ' || trim_scale(shl), ',' order by spbh) "
                              "from rec_ftphmx join rec_ftphhz using (djbh) where to_fdmch = '二店'"_s),
            u"01110006 10,01110008 10"_s);
        QCOMPARE(sheet.lines().text(u"OrderGoodsState"), u"2已在途"_s);
        picture(centre.get(), u"replenishment"_s);
        QVERIFY(centre->close());
    }
};

QTEST_MAIN(ReplenishmentTest)
#include "ReplenishmentTest.moc"
