#include "client/stock/Stock.h"
#include "tests/client/worksheet/OpenSheets.h"

#include <QElapsedTimer>
#include <QFile>

// What two people count in a shop that goes on selling is what the books say afterwards, though goods are carried away
// and batches get their right numbers meanwhile. With GOODS=5000 in the
// environment the location gets as many goods.
class CountWhileSellingTest : public QObject
{
    Q_OBJECT

private:
    OpenSheets sheets{ registerStock };
    Database second{ sheets.shop.connection() };
    Session colleague{ second, sheets.ini, u"second"_s };

    void run(const QString &sql, const Values &values = {}) { sheets.shop.database().run(sql, values); }
    void load(const QString &name)
    {
        QFile file(TestShop::checkout(u"tests/database/posting/"_s + name));
        QVERIFY(file.open(QFile::ReadOnly));
        sheets.shop.database().runScript(file.readAll());
    }
    // Some bills are posted at once, others wait for the end of the day. Either way the goods have left the shelf.
    void sell(int customer) { run(u"select sell(:customer)"_s, { { u"customer"_s, customer } }); }
    std::unique_ptr<WorkSheet> openSheet(Session &session)
    {
        const ModuleCall call{ .function = {}, .caption = {}, .parameter = {} };
        std::unique_ptr<WorkSheet> sheet(
            static_cast<WorkSheet *>(sheets.modules.find(u"FrmPanDian_Input"_s)->make(session, call)));
        sheet->call(u"SBP_PanDian_Input_GetRecords"_s,
            { { u"djbh"_s, sheets.value(u"select djbh from Base_PanDian_New_hz"_s) }, { u"pdmx_all"_s, u"是"_s } });
        sheet->show();
        return sheet;
    }
    static void key(WorkSheet &sheet, int row, const QString &there)
    {
        sheet.activateWindow();
        QVERIFY(QTest::qWaitForWindowActive(&sheet));
        sheet.lines().moveTo(row);
        sheet.grid().setFocus();
        sheet.grid().setCurrentField(u"shpshl"_s);
        type(there);
        press(u"Return"_s);
    }

private slots:
    void initTestCase()
    {
        load(u"documents.sql"_s);
        load(u"till.sql"_s);
        sheets.shop.loadInvariants();
        run(uR"(
            insert into spkfk (spid, spbh, spmch, zjm, dw, lshj, hshjj, shlv, jingd, gsp_yshshx)
            select 'SPT' || lpad(n::text, 8, '0'), 'T' || lpad(n::text, 6, '0'), '商品' || n, 'SP' || n, '盒', 10, 5, 13, '经销', '普通药品'
            from generate_series(1, cast(:goods as integer)) n)"_s,
            { { u"goods"_s, qEnvironmentVariableIntValue("GOODS") } });
        sheets.shop.database().runScript(R"(
            insert into spkfjc (spid) select spid from spkfk where spbh like 'T%' on conflict do nothing;
            select save('130', '{"dwbh": "DWI00010000", "hw": "HWI00000001"}', lines) from (
                select jsonb_agg(jsonb_build_object('spid', spid, 'shl', 20, 'hshj', 5, 'hw', 'HWI00000001', 'pihao', 'P1')) lines
                from spkfk where spbh like 'T%') l where lines is not null;
            -- What lies on the shelf: here one is missing, there one too many.
            create table shelf as select h.spid, g.spbh, h.hwshl + case row_number() over (order by h.spid) % 9 when 3 then -1 when 5 then 1 else 0 end as shl
            from hwsp h join spkfk g using (spid) where hw = 'HWI00000001' and g.beactive = '是';
            create function sell(customer integer) returns void language plpgsql as $$
            declare
                code constant text := (select spbh from shelf join spkfk using (spid, spbh) where shl > 5 and jingd = '经销' and chflx <> '处方药'
                                       and gsp_yshshx = '普通药品' order by md5(spid || customer) limit 1);
                bill constant text := open_bill();
            begin
                perform scan(bill, code, 1);
                perform pay(bill, at_once => customer % 3 <> 0);
                update shelf set shl = shl - 1 where spbh = code;
            end $$;
            create function carry(customer integer) returns void language plpgsql as $$
            declare
                goods constant text := (select spid from shelf join spkfk using (spid, spbh) where shl > 5 and jingd = '经销'
                                        order by md5(customer || spid) limit 1);
            begin
                perform save('314', '{"dchw": "HWI00000001", "drhw": "HWI00001001"}',
                             jsonb_build_array(jsonb_build_object('spid', goods, 'shl', 2, 'dbdj', 1, 'dbje', 2)));
                update shelf set shl = shl - 2 where spid = goods;
            end $$;
            select SBP_PanDian_New_GetRecords('L', 'jwh', 'HWI00000001', '是', 'ALL');
            select SBP_PanDian_New_SaveRecords('L', '', '', '', 'HWI00000001', '', '是', 'ALL', 'ALL', '全部', '');)");
    }

    void counted()
    {
        const std::unique_ptr<WorkSheet> mine = openSheet(sheets.session), theirs = openSheet(colleague);
        const int lines = mine->lines().count();
        QElapsedTimer time;
        qint64 counting = 0;
        for (int row = 0; row < lines; ++row) {
            if (row % 10 == 0)
                sell(row);
            if (row % 10 == 5)
                run(u"select carry(:row)"_s, { { u"row"_s, row } });
            WorkSheet &sheet = *(row % 2 ? mine : theirs);
            const QString goods = sheet.lines().textAt(row, u"spid");
            const QString there = sheets.value(u"select trim_scale(shl) from shelf where spid = '%1'"_s.arg(goods));
            if (row % 20 == 7) {
                run(u"update sphwph set pihao = 'RIGHT' where hw = 'HWI00000001' and spid = :goods"_s,
                    { { u"goods"_s, goods } });
                const Answer told(u"已更正为“RIGHT”，请核对"_s);
                key(sheet, row, there);
            }
            time.start();
            key(sheet, row, there);
            counting += time.elapsed();
        }
        qInfo("%d lines, %.1f ms each", lines, double(counting) / lines);
        time.start();
        QVERIFY(mine->close());
        qInfo("saved in %lld ms", time.elapsed());

        // The other one hasn't saved yet, and customers don't wait.
        const QString sheet = sheets.value(u"select djbh from Base_PanDian_New_hz"_s);
        const Values posting{ { u"djbh"_s, sheet }, { u"clientid"_s, u"PC"_s }, { u"rq"_s, QString() },
            { u"bm"_s, QString() }, { u"bgy"_s, QString() }, { u"username"_s, u"王丽华"_s } };
        sheets.shop.database().callDeclared(u"SBP_PanDian_Tally_GetRecords"_s, posting);
        sell(lines);
        time.start();
        sheets.shop.database().callDeclared(u"SBP_PanDian_Tally_pdb"_s, posting);
        qInfo("posted in %lld ms", time.elapsed());
        QVERIFY(theirs->close());
        sell(lines + 1);
        run(u"select SBP_ls_rq('***', 'WWW')"_s);
        QCOMPARE(sheets.value(u"select string_agg(s.spbh || ' ' || s.shl || ' ' || h.hwshl, ', ') from shelf s "
                              "join hwsp h on h.spid = s.spid and h.hw = 'HWI00000001' where s.shl <> h.hwshl"_s),
            QString());
        QCOMPARE(sheets.value(u"select string_agg(rule || ' ' || what, ', ') from broken()"_s), QString());
    }
};

QTEST_MAIN(CountWhileSellingTest)
#include "CountWhileSellingTest.moc"
