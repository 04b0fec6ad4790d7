#include "client/chooser/HeadsAndLines.h"
#include "client/stock/Stock.h"
#include "platform/widgets/Grid.h"
#include "tests/client/worksheet/OpenSheets.h"

#include <QFile>

class ShippingTest : public QObject
{
    Q_OBJECT

private:
    OpenSheets sheets{ registerStock };
    std::unique_ptr<HeadsAndLines> centre;

    QString shipped()
    {
        return sheets.value(u"select string_agg(yifahuo, '' order by djbh) from cwk where djbs = 'XSA'"_s);
    }
    // Of three articles.
    QString deliver()
    {
        return sheets.value(u"select save('220', jsonb_build_object('dwbh', (select max(dwbh) from mchk)), "
                            u"jsonb_agg(jsonb_build_object("
                            u"'spid', p.spid, 'shl', 1, 'hshj', 20, 'hw', p.hw, 'guidpici', p.GuidPiCi))) "
                            u"from (select * from Store_pihao_pici where shl > 10 order by GuidPiCi limit 3) p"_s);
    }
    // Ticks the first deliveries that are offered.
    void make(int deliveries, const QString &driver)
    {
        const Answer entry(u"填写发货单"_s, [&] {
            press(u"Return"_s); // from 起点
            type(u"京A12345"_s);
            press(u"Return"_s);
            type(driver);
            press(u"Return, Return, Return"_s); // the one that is offered, its phone
            type(u"密闭货车"_s);
            {
                const Answer chosen(u"选择出库汇总单"_s, [&] {
                    for (int i = 0; i < deliveries; ++i)
                        press(u"Space, Down"_s);
                    picture(QApplication::activeModalWidget(), u"deliveries"_s);
                    press(u"Return"_s);
                });
                press(u"Alt+F"_s);
                press(u"Return"_s);
            }
            picture(QApplication::activeModalWidget(), u"new-shipment"_s);
            const Answer sure(u"是否保存发货单？"_s, u"Tab, Return"_s);
            press(u"Alt+S"_s);
            QTest::qWait(10);
        });
        press(u"Alt+A"_s);
    }

private slots:
    void initTestCase()
    {
        QFile documents(TestShop::checkout(u"tests/database/posting/documents.sql"_s));
        QVERIFY(documents.open(QFile::ReadOnly));
        sheets.shop.database().runScript(documents.readAll());
        sheets.shop.database().runScript(R"(
            delete from cwk where djbs = 'XSA';
            insert into Info_SiJi (sjID, sjName, PhoneNumber) values ('S1', '马师傅', '13800000000');
            select save('220', jsonb_build_object('dwbh', (select max(dwbh) from mchk)), jsonb_build_array(jsonb_build_object(
                'spid', p.spid, 'shl', 1, 'hshj', 20, 'hw', p.hw, 'guidpici', p.GuidPiCi)))
            from (select * from Store_pihao_pici where shl > 10 order by GuidPiCi limit 3) p;)");
        const ModuleCall call{ .function = {}, .caption = {}, .parameter = {} };
        centre.reset(
            static_cast<HeadsAndLines *>(sheets.modules.find(u"wms_fhglzx_frm"_s)->make(sheets.session, call)));
        centre->resize(1170, 640);
        centre->show();
        QVERIFY(QTest::qWaitForWindowActive(centre.get()));
    }

    // A second client at this workstation keeps its lines, and nobody gets the phone of another driver.
    void begun()
    {
        Database second(sheets.shop.connection());
        second.run(u"select pg_advisory_lock(hashtext('wlgl_add_dj OPEN'))"_s);
        sheets.shop.database().run(u"insert into wlgl_add_dj (lshh, clientid, djbh, dj_sort) "
                                   "values ('OPEN', :clientid, 'A', 1), ('LEFT', :clientid, 'B', 1)"_s,
            sheets.session.context());
        const Answer entry(u"填写发货单"_s, [] {
            QWidget *const window = QApplication::activeModalWidget();
            press(u"Tab, Tab"_s);
            type(u"马师傅"_s);
            press(u"Return, Return"_s);
            auto *const phone = window->findChild<QLineEdit *>(u"PhoneNumber"_s);
            QCOMPARE(phone->text(), u"13800000000"_s);
            press(u"Shift+Tab"_s);
            type(u"李师傅"_s);
            press(u"Return"_s);
            QCOMPARE(phone->text(), QString());
            type(u"13900000000"_s);
            press(u"Shift+Tab"_s);
            type(u"李四师傅"_s);
            press(u"Return"_s);
            QCOMPARE(phone->text(), u"13900000000"_s); // her own, for a name that she has only corrected
            const Answer leaves(u"还没有保存"_s, u"Y"_s);
            press(u"Alt+Q"_s);
        });
        press(u"Alt+A"_s);
        QCOMPARE(sheets.value(u"select string_agg(lshh, ' ') from wlgl_add_dj"_s), u"OPEN"_s);
    }

    // Goods that were taken back don't leave, whenever that was; the rest of their delivery does.
    void reversed()
    {
        Database &database = sheets.shop.database();
        const Values delivery{ { u"number"_s, deliver() } };
        const auto reverse
            = [&](int line) { database.run(u"select red_reverse(:number, array[%1])"_s.arg(line), delivery); };
        const auto add = [&] { database.run(u"select add_to_shipment('R', 'PC', :number)"_s, delivery); };
        const QString save = u"select save_shipment('R', '', '', '', '', '', '', '', '')"_s;
        reverse(1);
        add();
        reverse(2);
        QVERIFY_THROWS_EXCEPTION(Refused, database.run(save));
        database.run(u"delete from wlgl_add_dj"_s);
        add();
        database.run(save);
        QCOMPARE(sheets.value(u"select string_agg(dj_sort::text, ' ') from wlglmx"_s), u"3"_s);
        reverse(3);
        QVERIFY_THROWS_EXCEPTION(Refused, database.run(u"select send_shipment('R')"_s));
        database.run(u"select drop_shipment('R')"_s);
        database.run(u"delete from cwk where djbh = :number"_s, delivery);
    }

    // Of what has been given back only the rest is shipped.
    void returnedInPart()
    {
        Database &database = sheets.shop.database();
        const Values delivery{ { u"number"_s, deliver() } };
        const auto giveBack = [&](const QString &line, const QString &pieces) {
            database.run(uR"(
                select save('221', jsonb_build_object('dwbh', c.dwbh), jsonb_build_array(jsonb_build_object(
                    'spid', y.spid, 'shl', %1, 'hshj', y.hshj, 'hw', y.hw, 'guidpici', y.GuidPiCi, 'pihao', y.pihao,
                    'xgdjbh', y.djbh, 'recnum', y.dj_sn)))
                from cwk c join ywmxk y using (djbh) where djbh = :number and y.dj_sort = %2)"_s.arg(pieces, line),
                delivery);
        };
        giveBack(u"1"_s, u"1"_s);
        giveBack(u"2"_s, u"0.4"_s);
        database.run(u"select add_to_shipment('P', 'PC', :number)"_s, delivery);
        QCOMPARE(
            sheets.value(
                u"select string_agg(dj_sort || ' ' || hsje, ', ' order by dj_sort) from wlgl_add_dj where lshh = 'P'"_s),
            u"2 12.00, 3 20.00"_s);
        database.run(u"delete from wlgl_add_dj"_s);
        database.run(u"delete from cwk where djbh = :number"_s, delivery);
    }

    // What doesn't fit on the vehicle goes with the next one.
    void restFollows()
    {
        Database &database = sheets.shop.database();
        const Values delivery{ { u"number"_s, deliver() } };
        const auto ship = [&](const QString &shipment, const QString &without) {
            Values values = delivery;
            values.set(u"shipment"_s, shipment);
            database.run(u"select add_to_shipment(:shipment, 'PC', :number)"_s, values);
            database.run(u"delete from wlgl_add_dj where dj_sort in (%1)"_s.arg(without));
            database.run(u"select save_shipment(:shipment, '', '', '', '', '', '', '', '')"_s, values);
            const QString lines = u"select string_agg(dj_sort::text, ' ' order by dj_sort) || c.yifahuo "
                                  "from wlglmx l join cwk c using (djbh) where lshh = '%1' group by c.yifahuo"_s;
            return sheets.value(lines.arg(shipment));
        };
        QCOMPARE(ship(u"R1"_s, u"2"_s), u"1 3否"_s);
        QCOMPARE(ship(u"R2"_s, u"0"_s), u"2是"_s);
        database.run(u"select drop_shipment('R1')"_s);
        QCOMPARE(ship(u"R3"_s, u"0"_s), u"1 3是"_s);
        database.run(u"select drop_shipment('R2'), drop_shipment('R3')"_s);
        database.run(u"delete from cwk where djbh = :number"_s, delivery);
    }

    // A delivery is in one shipment, until that is taken apart.
    void shippedOnce()
    {
        make(2, u"马师傅"_s);
        QCOMPARE(shipped(), u"是是否"_s);
        QCOMPARE(
            sheets.value(u"select concat_ws(' ', qidian, PlateNumber, sjName, PhoneNumber, thfs, fhbz) from wlglhz"_s),
            u"仓库 京A12345 马师傅 13800000000 密闭货车 否"_s);
        make(1, u"马师傅"_s);
        QCOMPARE(shipped(), u"是是是"_s);
        QTRY_COMPARE(centre->lines().dataset()->count(), 1);
        picture(centre.get(), u"shipping"_s);
        {
            const Answer printed(u"打印预览"_s, [] {
                picture(QApplication::activeModalWidget(), u"shipment"_s);
                press(u"Alt+Q"_s);
            });
            press(u"Alt+V"_s);
        }
        {
            const Answer sure(u"确定要删除发货单"_s, u"Tab, Return"_s);
            const Answer told(u"删除成功!"_s);
            centre->commands().action(u"remove")->trigger();
            QTest::qWait(10);
        }
        QCOMPARE(shipped(), u"是是否"_s);
        const Answer sure(u"发货后不能撤销"_s, u"Alt+Y"_s), told(u"发货成功!"_s);
        press(u"Alt+S"_s);
        QCOMPARE(
            sheets.value(u"select count(*) from wlglhz_yfh join wlglmx_yfh using (lshh) where fhbz = '是'"_s), u"2"_s);
        QVERIFY(centre->heads().dataset()->isEmpty());
    }
};

QTEST_MAIN(ShippingTest)
#include "ShippingTest.moc"
