/*
 * Installs a shop's database, changes it by SQL into what an earlier program could have left, runs
 * the installer over it a second time and checks what has become of the shop's data. Each test
 * makes a TestShop of its own, so none depends on what another has done. The usual path is a
 * script that takes away newer columns, triggers or notes and puts in awkward rows, then
 * bringUpToDate(), then a query whose values are joined into one text for the comparison. Where a
 * correction has to run once more, the script first deletes its note from installed_corrections.
 */
#include "platform/data/DatabaseInstaller.h"
#include "tests/support/TestShop.h"

#include <QFile>
#include <QtTest>

using namespace Qt::StringLiterals;

class InstallAgainTest : public QObject
{
    Q_OBJECT

private slots:
    void changesNothing();
    void linesWithoutIds();
    void restsGivenUp();
    void pricesTakenBack();
    void bigTablesStay();
    void valuesThatAreRefusedNow();
    void whatIsNoNumber();
    void rightsStay();
    void openCounts();
    void howBillsArePosted();
    void cardsThatDifferInCase();
    void choicesStay();
    void soldFromReturns();
    void newAccountBooks();
    void shiftGoesOn();
    void foldersOfFiles();
};

// A shop's structure, and what each of its tables holds.
static QStringList picture(Database &database)
{
    QStringList lines;
    // Each thing becomes one line of text, so two pictures can be compared line by line. For a
    // table's rows the line holds their count and an md5 over the rows sorted as text, so their
    // physical order doesn't matter. query_to_xml() runs that count for each table within the one
    // statement. Tables whose names begin with "installed" are left out, as an update writes its
    // own notes there.
    for (const Rows::Row row : database.run(uR"(
        select concat_ws(' ', 'column', table_name, column_name, data_type, numeric_scale, column_default) as line
        from information_schema.columns where table_schema = 'public'
        union all select indexdef from pg_indexes where schemaname = 'public'
        union all select concat_ws(' ', conrelid::regclass, conname, pg_get_constraintdef(oid))
                  from pg_constraint where connamespace = 'public'::regnamespace
        union all select concat_ws(' ', viewname, definition) from pg_views where schemaname = 'public'
        union all select concat_ws(' ', oid::regprocedure, md5(prosrc)) from pg_proc where pronamespace = 'public'::regnamespace
        union all select concat_ws(' ', tgrelid::regclass, tgname) from pg_trigger where not tgisinternal
        union all select concat_ws(' ', 'rows', relname, query_to_xml(format(
                      'select count(*), md5(string_agg(t::text, '','' order by t::text)) from %I t', relname), true, true, '')::text)
                  from pg_class where relkind = 'r' and relnamespace = 'public'::regnamespace and relname not like 'installed%'
        order by 1)"_s))
        lines += row.text(u"line");
    return lines;
}

// As if an older program had installed it.
static void bringUpToDate(Database &database)
{
    // The fingerprint has to be changed before the installer starts, so that it finds a mark other
    // than the one the first installation left.
    database.run(u"update installed_program set fingerprint = 'older'"_s);
    // The path begins with a colon, so the installer's files are read from the resources compiled
    // into the test, not from a folder on the disk.
    DatabaseInstaller(database, QDir(u":/database"_s)).bringUpToDate();
}

// Both directions are compared: a line that is gone means something was lost or altered, a new one
// that something was added or altered. A table with one changed row shows up in the first loop
// already, because its md5 is part of its line.
void InstallAgainTest::changesNothing()
{
    TestShop shop;
    const QStringList before = picture(shop.database());
    // Without this an empty picture would pass, as neither loop below would have anything to
    // check.
    QVERIFY(before.size() > 5000);

    bringUpToDate(shop.database());

    const QStringList after = picture(shop.database());
    for (const QString &line : before)
        QVERIFY2(after.contains(line), qPrintable(u"gone: "_s + line));
    for (const QString &line : after)
        QVERIFY2(before.contains(line), qPrintable(u"new: "_s + line));
}

// What was taken from a document before its lines had ids isn't open again.
void InstallAgainTest::linesWithoutIds()
{
    TestShop shop;
    Database &database = shop.database();
    QFile documents(TestShop::checkout(u"tests/database/posting/documents.sql"_s));
    QVERIFY(documents.open(QFile::ReadOnly));
    database.runScript(documents.readAll());
    database.runScript(R"(
        create table taken as
        with ordered as (
            select save('110', jsonb_build_object('dwbh', 'DWI00000001'), '[{"spid": "SPH00000001", "shl": 5, "hshj": 8},
                                                                            {"spid": "SPH00000001", "shl": 9, "hshj": 8}]') as number)
        select number, save('111', jsonb_build_object('dwbh', 'DWI00000001'), jsonb_build_array(jsonb_build_object(
            'spid', 'SPH00000001', 'shl', 7, 'hshj', 8, 'xgdjbh', number, 'recnum', 2))) as by from ordered;
        do $$
        declare
            line record;
        begin
            for line in select table_name, column_name from information_schema.columns
                        where column_name in ('rowguid', 'xgrowguid', 'chonghrowguid')
                          and table_name in (select lower(linetb) from S_BillPosting) loop
                execute format('alter table %I drop column %I', line.table_name, line.column_name);
            end loop;
        end $$;)");
    bringUpToDate(database);
    const Rows open = database.run(
        u"select string_agg(trim_scale(o.quantity)::text, ' ') as open from taken t cross join open_lines(t.number) o"_s);
    QCOMPARE(open.first().text(u"open"), u"5 2"_s);
}

// An order of which a receipt has given up four pieces was done all the same.
void InstallAgainTest::restsGivenUp()
{
    TestShop shop;
    Database &database = shop.database();
    // The order line counts all 9 pieces as done, though receipt line H has given up 4 of its 9.
    // The note 'rests given up' is deleted, as otherwise the correction would count as made
    // already.
    database.runScript(R"(
        insert into jxddhz (djbh, djbs, is_zx) values ('JHF1', 'JHF', '是');
        insert into jxddmx (djbh, dj_sn, RowGuid, shl, yiwchsl, is_zx) values ('JHF1', 1, 'F', 9, 9, '是');
        insert into gsp_jxdjmx (djbh, dj_sn, RowGuid, xgdjbh, xgRowGuid, shl, zuofshl)
            values ('JHH1', 1, 'H', 'JHF1', 'F', 9, 4);
        delete from installed_corrections where name = 'rests given up';)");
    bringUpToDate(database);
    // Done is now 9 - 4 = 5, which is less than the 9 ordered, so both the line and the order's
    // head go back from 是 to 否. The three values are joined so that one comparison covers them.
    QCOMPARE(database
                 .run(u"select concat_ws(' ', trim_scale(l.yiwchsl), l.is_zx, h.is_zx) as it "
                      "from jxddhz h join jxddmx l using (djbh)"_s)
                 .first()
                 .text(u"it"),
        u"5 否 否"_s);
}

// An article that was bought for a tenth of its price by mistake, and never else, has its own price again.
void InstallAgainTest::pricesTakenBack()
{
    TestShop shop;
    Database &database = shop.database();
    // Article 1 was bought at 1.055 and the purchase was reversed: +9 and -9, both marked 是.
    // Article 2 has a reversed line too, but also JHA3, which stands. So 1.055 is a mistake for
    // the first article and a real price for the second, though spkfjc holds the same value for
    // both.
    database.runScript(R"(
        insert into ywmxk (djbh, dj_sn, RowGuid, spid, shl, hshj, is_chonghong) values ('JHA1', 1, 'A', 'SPH00000001', 9, 1.055, '是'),
            ('JHA1', 2, 'B', 'SPH00000001', -9, 1.055, '是'), ('JHA2', 1, 'C', 'SPH00000002', 9, 1.055, '是'), ('JHA3', 1, 'D', 'SPH00000002', 9, 1.055, '否');
        update spkfjc set zhjj = 1.055 where spid in ('SPH00000001', 'SPH00000002');
        delete from installed_corrections where name = 'prices taken back';)");
    bringUpToDate(database);
    const Rows prices = database.run(
        u"select zhjj = hshjj as is_own from spkfjc join spkfk using (spid) where spid in ('SPH00000001', 'SPH00000002') order by spid"_s);
    // Row 0 is article 1, which has to be back at hshjj. Row 1 is article 2, which must not be
    // changed to it; the order by in the query keeps the two rows apart.
    QVERIFY(prices.value(0, 0).toBool() && !prices.value(1, 0).toBool());
}

// Older programs took them: each becomes the nearest that can be, and the log says what it was.
void InstallAgainTest::valuesThatAreRefusedNow()
{
    TestShop shop;
    Database &database = shop.database();
    // PostgreSQL refuses to change the type of a column that a view or a trigger's definition
    // uses, so those are dropped first. The columns then become plain numeric and take values of
    // any size, sign and number of decimals. The update has to narrow the types again with these
    // rows in the tables.
    database.runScript(R"(
        drop view goods_coming, unshipped_lines;
        alter table ywmxk alter shl type numeric;
        drop trigger tell_clients on spkfk;
        drop trigger tell_change on spkfk;
        alter table spkfk alter lshj type numeric;
        drop trigger count_now on Base_PanDian_New_mx;
        alter table Base_PanDian_New_mx alter shpshl type numeric;
        update ywmxk set shl = 9.995 where (djbh, dj_sn) = ('JCL00000001', 1);
        update spkfk set lshj = -5 where spid = 'SPH00000001';
        insert into DAT_ZhiYuan_Pay (ZhyID, ZhyName) select ZhyID, 'typed over' from S_Info_ZhiYuan where beactive = '是';
        insert into Base_PanDian_New_hz (djbh) values ('CPD');
        insert into Base_PanDian_New_mx (djbh, dj_sn, spid, shpshl, IsNo_PanDian) values ('CPD', 1, 'SPH00000001', -12, '是');)");
    bringUpToDate(database);
    // Each query below names its single value "it", which is how this lambda finds it.
    const auto all = [&](const QString &sql) { return database.run(sql).first().text(u"it"); };
    // 9.995 is rounded, not cut off: cut to two decimals it would be 9.99.
    QCOMPARE(all(u"select trim_scale(shl) as it from ywmxk where (djbh, dj_sn) = ('JCL00000001', 1)"_s), u"10"_s);
    QCOMPARE(all(u"select lshj as it from spkfk where spid = 'SPH00000001'"_s), u"0"_s);
    QCOMPARE(all(u"select count(*) as it from DAT_ZhiYuan_Pay where ZhyName = 'typed over'"_s), u"0"_s);
    // A count of -12 pieces can't have been made, so the line goes to 0 and also back to 否, not
    // counted. Were it left at 是, posting the sheet could take the 0 for a real count.
    QCOMPARE(all(u"select shpshl || IsNo_PanDian as it from Base_PanDian_New_mx where djbh = 'CPD'"_s), u"0否"_s);
    // The pattern has two alternatives, one for the count and one for the price, and each must
    // have left one entry with the old value in it.
    QCOMPARE(all(u"select count(*) as it from S_Logs where UserOperation ~ '实盘数量 -12 已取消|零售价 -5 已改为 0'"_s),
        u"2"_s);
    // After the repair the rule itself is in force again: another negative price is refused, not
    // turned into 0.
    QVERIFY_THROWS_EXCEPTION(Refused, database.run(u"update spkfk set lshj = -6 where spid = 'SPH00000001'"_s));
}

// A top-up of nan has emptied no book for good: what else was on the card and in the drawer is there again.
void InstallAgainTest::whatIsNoNumber()
{
    TestShop shop;
    shop.loadInvariants();
    Database &database = shop.database();
    // %1 is the place of the amount. It is put into the SQL as it stands, so NaN has to come with
    // its own quotes while plain numbers need none.
    const QString topUp
        = u"select SBP_ls_Card_ChongZhi(next_number('LCZ'), CardCode, %1, 0, '', '') from Base_Info_Card "
          "where CardCode = '7WWW00003'"_s;
    // First the rule as it is now: the top-up is refused while the constraints named 'numbers'
    // exist. They are dropped next, from each table that has one, so that the same call goes
    // through.
    QVERIFY_THROWS_EXCEPTION(Refused, database.run(topUp.arg(u"'NaN'"_s)));
    database.runScript(R"(
        do $$
        declare
            tab text;
        begin
            for tab in select conrelid::regclass from pg_constraint where conname = 'numbers' loop
                execute 'alter table ' || tab || ' drop constraint numbers';
            end loop;
        end $$)");
    // NaN stands between two good amounts. Whatever is added to NaN stays NaN, so the 5 that
    // follows is swallowed too, and the update has to recover the 30 from before it as well as the
    // 5 from after it.
    for (const QString &money : { u"30"_s, u"'NaN'"_s, u"5"_s })
        database.run(topUp.arg(money));
    bringUpToDate(database);
    // broken() gives a row for what doesn't fit together, so no rows means the books agree. The
    // further top-up of 1 shows that they also go on agreeing when new money is added to the
    // repaired balances.
    QVERIFY(database.run(u"select from broken()"_s).isEmpty());
    database.run(topUp.arg(1));
    QVERIFY(database.run(u"select from broken()"_s).isEmpty());
}

// All tills wait for the update: a table with years of sales isn't written anew for another kind of number.
void InstallAgainTest::bigTablesStay()
{
    TestShop shop;
    Database &database = shop.database();
    // Gives the column a type the program doesn't use: a domain over numeric with a check of its
    // own.
    database.runScript(R"(
        create domain older_amount as numeric check (value > -1000000);
        alter table retmxls alter zhkje type older_amount;)");
    // PostgreSQL gives a table a new file when it writes it anew, so an unchanged number means the
    // rows stayed where they were.
    const auto file = [&] { return database.run(u"select pg_relation_filenode('retmxls')"_s).first().value(0); };
    // Read only after the script, because changing the column to older_amount can itself give the
    // table a new file.
    const QVariant before = file();
    bringUpToDate(database);
    QCOMPARE(file(), before);
    // The first check alone would also pass if the update had left the column as it was; this one
    // proves that no column has the old type any more. The cast to regtype fails for an unknown
    // name, so the domain itself must still exist.
    QVERIFY(database.run(u"select from pg_attribute where atttypid = 'older_amount'::regtype"_s).isEmpty());
}

// New shops give a role less than this one was founded with: nobody here loses it.
void InstallAgainTest::rightsStay()
{
    TestShop shop;
    Database &database = shop.database();
    // The second insert makes the right look like one the installer gave, not one the shop added.
    // The key is the md5 of the row's "column=value" pairs, joined by tabs with gnbh before qxid;
    // a different order would give another key. The raw string hands \t on to PostgreSQL, where
    // e'' turns it into a tab.
    database.runScript(R"(
        insert into S_QuanXian_FunctionList (qxID, gnbh) values ('QXI00000004', 'FrmCard_jifen_Manage');
        insert into installed_rows select 's_quanxian_functionlist', said, said
        from md5(concat_ws(e'\t', 'gnbh=FrmCard_jifen_Manage', 'qxid=QXI00000004')) said;)");
    bringUpToDate(database);
    // Exactly 1: the right is neither taken away nor entered twice.
    QCOMPARE(database
                 .run(u"select count(*) as it from S_QuanXian_FunctionList "
                      "where (qxID, gnbh) = ('QXI00000004', 'FrmCard_jifen_Manage')"_s)
                 .first()
                 .text(u"it"),
        u"1"_s);
}

// Older programs didn't note looks at a shelf. One sheet waits, another one has looked again since and is posted, a
// third is posted in part.
void InstallAgainTest::openCounts()
{
    TestShop shop;
    Database &database = shop.database();
    // chosen numbers three batches that are alone on their shelf, so that the batch's pieces and
    // the shelf's are the same figure. Each has more than 9 pieces, so a counted 8, 7 or 6 always
    // differs from the stock. look() makes a sheet for the shelf and enters the count for the
    // goods given by number. Dropping the table looks at the end leaves the state of a program
    // that kept no such notes.
    database.runScript(R"(
        create table chosen as select p.spid, p.GuidPiCi, row_number() over (order by p.spid) as n
                                from Store_pihao_pici p join hwsp h using (hw, spid) where hw = 'HWI00000001' and p.shl = h.hwshl and p.shl > 9 limit 3;
        create function look(key text, goods integer[], pieces integer) returns text language plpgsql as $$
        declare
            sheet text;
        begin
            perform SBP_PanDian_New_GetRecords(key, 'jwh', 'HWI00000001', '否', 'ALL');
            sheet := (select djbh_new from SBP_PanDian_New_SaveRecords(key, '', '', '', 'HWI00000001', '', '否', 'ALL', 'ALL', '全部', ''));
            update Base_PanDian_New_mx m set shpshl = pieces, IsNo_PanDian = '是'
            from chosen c where m.djbh = sheet and m.GuidPiCi = c.GuidPiCi and c.n = any (goods);
            return sheet;
        end $$;
        create table sheets as select look('waits', '{1}', 8) as waits, look('posted', '{1}', 7) as posted, look('half', '{2, 3}', 6) as half;
        select post_count(posted), post_differences(half, 1) from sheets;
        drop table looks;)");
    bringUpToDate(database);
    // Posts the sheet that has waited since before the update, and the rest of the one that was
    // posted in part.
    database.run(u"select post_count(waits), post_count(half) from sheets"_s);
    // Goods 1 stay at 7: the waiting sheet's 8 is the older count and must not overwrite the later
    // one. Goods 2 and 3 both end at 6, whether they were posted before the update or after it.
    QCOMPARE(
        database
            .run(u"select string_agg(trim_scale(hwshl)::text, ' ' order by n) as it from chosen join hwsp using (spid) "
                 "where hw = 'HWI00000001'"_s)
            .first()
            .text(u"it"),
        u"7 6 6"_s);
}

// Its tills knew it themselves, each for its own; the shop goes on as it did.
void InstallAgainTest::howBillsArePosted()
{
    TestShop shop;
    Database &database = shop.database();
    // The two settings are deleted from gsetup and the table's rows from the installer's record,
    // so neither tells how this shop posts its bills. What remains as a trace is the log entry of
    // a 零售日清 and a function SBP_ls_rq_zdy with a body of the shop's own.
    database.runScript(R"(
        delete from gsetup where shezmc in ('零售收款后直接减库存', '零售收款后执行存储过程SBP_ls_rq_zdy');
        delete from installed_rows where tab = 'gsetup';
        select write_log('', '零售日清', '零售日清：12 张小票', 'WWW');
        create or replace function SBP_ls_rq_zdy(
            lshh text, ktid text, djlx text, fdbs text default '', mkbh text default 'A') returns void
        language sql as 'select ''own step''';)");
    bringUpToDate(database);
    // The two settings come back with different values, so they aren't simply filled with one
    // default. The function's text is appended to show that the update didn't replace the shop's
    // own body.
    QCOMPARE(database
                 .run(u"select string_agg(shurz, ' ' order by shezmc) || (select prosrc from pg_proc where proname = "
                      "'sbp_ls_rq_zdy') as it from gsetup where shezmc ~ '^零售收款后'"_s)
                 .first()
                 .text(u"it"),
        u"是 否select 'own step'"_s);
}

// Each keeps its money and its patient, and is found by a number of its own.
void InstallAgainTest::cardsThatDifferInCase()
{
    TestShop shop;
    Database &database = shop.database();
    // The trigger has to go first, so that the codes are stored as typed, with small letters and a
    // trailing space. The patients are entered with a CardCode alone; the update has to find their
    // CardID.
    database.runScript(R"(
        drop trigger spell_card_code on Base_Info_Card;
        insert into Base_Info_Card (CardID, CardCode, ye) values ('C1', 'ab1', 1), ('C2', 'AB1', 2), ('C3', 'cd1', 3), ('C4', 'Cd1', 4), ('C5', 'ef1 ', 5);
        insert into Clinic_PatientcaseHistory_Master (chfdjbh, CardCode) values ('1', 'ab1'), ('2', 'AB1'), ('5', 'ef1 ');
        delete from installed_corrections where name = 'patients')");
    bringUpToDate(database);
    // Codes become capitals without the space. C2 was spelled AB1 already and keeps it, so C1 gets
    // its CardID added: AB1-C1. Of cd1 and Cd1 neither was right, so the first, C3, gets CD1 and
    // C4 becomes CD1-C4. The figures after the equals sign are the balances, then the patient. The
    // left join keeps C3 and C4, which have none.
    QCOMPARE(
        database
            .run(
                u"select string_agg(c.CardCode || '=' || trim_scale(ye) || coalesce(' ' || chfdjbh, ''), ', ' order by "
                u"CardID) as it "
                "from Base_Info_Card c left join Clinic_PatientcaseHistory_Master using (CardID) where CardID ~ '^C.$'"_s)
            .first()
            .text(u"it"),
        u"AB1-C1=1 1, AB1=2 2, CD1=3, CD1-C4=4, EF1=5 5"_s);
}

// What was put right once, and has been chosen otherwise since.
void InstallAgainTest::choicesStay()
{
    TestShop shop;
    Database &database = shop.database();
    const auto code
        = [&] { return database.run(u"select zjm from spkfk where spmch = '橘红痰咳颗粒'"_s).first().text(u"zjm"); };
    const auto freelySold = [&] {
        return database.run(u"select count(*) as it from spkfk where chflx = '处方药' and isno_pchfxs = '否'"_s)
            .first()
            .integer(u"it");
    };
    database.run(u"update spkfk set zjm = 'jhthkl' where spmch = '橘红痰咳颗粒'"_s);
    database.run(u"update spkfk set isno_pchfxs = '否' where chflx = '处方药'"_s);
    // The first update finds the notes of the corrections in place, so neither the typed code nor
    // the drugs on free sale are touched.
    bringUpToDate(database);
    QCOMPARE(code(), u"jhthkl"_s);
    QVERIFY(freelySold() > 0);
    database.runScript(R"(
        drop table installed_corrections;
        update installed_program set version = '2027-01-01T18:00';)"); // had put right the codes, and not yet the drugs
    // Now there is no list of corrections and the version has to tell which were made. The search
    // code still stays as typed, while the drugs, whose correction came later, are put right and
    // the count falls to 0.
    bringUpToDate(database);
    QCOMPARE(code(), u"jhthkl"_s);
    QCOMPARE(freelySold(), 0);
    // With the note for this one correction deleted it is made again, and the typed jhthkl gives
    // way to jhtkkl, the initials of ju hong tan ke ke li.
    database.run(u"delete from installed_corrections where name = 'search codes'"_s);
    bringUpToDate(database);
    QCOMPARE(code(), u"jhtkkl"_s);
}

// A shop that has named its store wrongly goes on selling from it. Boxes of a batch that was held in one place are held
// in all.
void InstallAgainTest::soldFromReturns()
{
    TestShop shop;
    Database &database = shop.database();
    // Two of the three sales come from HWI00000002, which is marked 退货区, and one from HWI00000008.
    // Batch T is put in each place as 合格, except in HWI00000001, where it is 召回. The trigger
    // hold_together is dropped first, so that the batch can have two states at once.
    database.runScript(R"(
        drop trigger hold_together on Store_pihao_pici;
        update huoweizl set hwlx = '退货区' where hw = 'HWI00000002';
        insert into splsk (plh, djbh, hw, rq) select 'T' || n, 'XSL', case n when 1 then 'HWI00000008' else 'HWI00000002' end,
            to_char(current_date, 'yyyy-mm-dd') from generate_series(1, 3) n;
        insert into Store_pihao_pici (GuidPiCi, hw, spid, pihao, dangqzht)
        select 'T' || h.hw, h.hw, g.spid, 'T', case h.hw when 'HWI00000001' then '召回' else '合格' end
        from huoweizl h, (select min(spid) as spid from spkfk) g;
        update installed_program set version = '2026';
        delete from installed_corrections;)");
    bringUpToDate(database);
    // The text before the comma is the kind of HWI00000002, now empty, so it is an ordinary place
    // again; HWI00000008 with its single sale is 退货区. The 0 counts what is left of batch T as 合格:
    // the one recall holds in each place.
    QCOMPARE(
        database
            .run(u"select string_agg(hwlx, ',' order by hw) || (select count(*) from batches_left where pihao = 'T' "
                 "and state = '合格') as it from huoweizl where hw in ('HWI00000002', 'HWI00000008')"_s)
            .first()
            .text(u"it"),
        u",退货区0"_s);
}

// A way to pay that the program has learned since; what the shop has made of the others stays, but cash is taken.
void InstallAgainTest::newAccountBooks()
{
    TestShop shop;
    Database &database = shop.database();
    // The shop has a row of its own for 'stock', and GIFT occupies number 106. The rows for
    // 'points' and 'stock' that came with the installation are deleted, and so is the installer's
    // record of them. The triggers are dropped first, so that they can't interfere with these
    // changes.
    database.runScript(R"(
        drop trigger keep_account_books on zhbuzl;
        drop trigger keep_cash_open on zhbuzl;
        update zhbuzl set iskzf = '否' where kind = 'cash';
        delete from zhbuzl where kind in ('points', 'stock');
        insert into zhbuzl (jsfsid, jsfsbh, jsfsmch, kind) values ('OWN', '135', '存货', 'stock'), ('GIFT', '106', '福利', '');
        update zhbuzl set (jsfsmch, iskzf) = ('礼品卡', '否') where kind = 'card';
        delete from installed_rows where tab = 'zhbuzl';)");
    bringUpToDate(database);
    // Cash is back at 是, the card keeps its new name and its 否, points are added and the shop's
    // own 存货 isn't replaced or doubled. The minus binds tighter than ||, so the difference is
    // worked out first and its 0 ends the text.
    QCOMPARE(database
                 .run(u"select string_agg(jsfsmch || iskzf, ' ' order by jsfsid) filter (where kind in ('cash', "
                      u"'card', 'points', 'stock')) "
                      "|| count(*) - count(distinct jsfsbh) as it from zhbuzl"_s)
                 .first()
                 .text(u"it"),
        u"现金是 礼品卡否 积分兑现是 存货否0"_s); // each has a number of its own
}

// Of a till that was open during the update: what the cashier took before it is hers, and the next receipt has the next
// number.
void InstallAgainTest::shiftGoesOn()
{
    TestShop shop;
    Database &database = shop.database();
    // The shift begins now, and three receipts of 10 lie one minute before it, at the same second
    // and one minute after it. Date and time are formed from the same shifted moment, so a run
    // around midnight gets the right day. The taking columns are dropped, leaving the times as the
    // clue to the order. The old sequence has handed out 10134 by the end.
    database.runScript(R"(
        insert into retskyls (djbh, guard_sn, shkyid, shgshj) values ('XSLT01', 0, 'T', date_trunc('second', localtimestamp));
        insert into retmast (lshh, rq, ontime, sktid, shkyid, sshje)
        select 'T' || n, to_char(localtimestamp + n, 'yyyy-mm-dd'), to_char(localtimestamp + n, 'hh24:mi:ss'), 'T01', 'T', 10
        from unnest(array[interval '-1 minute', '0', '1 minute']) with ordinality m(n, i);
        alter table retmast drop column taking cascade;
        alter table pos_mast drop column taking cascade;
        alter table drawer_cash drop column taking cascade;
        alter table retskyls drop column taking;
        drop table receipt_count;
        create sequence number_xph start 10134;
        select nextval('number_xph');
        delete from installed_corrections where name = 'numbers of takings')");
    bringUpToDate(database);
    // Of the three receipts the one from a minute earlier belongs to the shift before, so 10 + 10
    // = 20. The upper bound checks that the next number handed out lies beyond those given to old
    // receipts.
    QCOMPARE(database
                 .run(u"select sum(t.sshje) as it from takings t join retskyls s using (shkyid) "
                      "where t.taking > s.taking and t.taking < nextval('taking_serial')"_s)
                 .first()
                 .integer(u"it"),
        20);
    // Numbering goes on from the old sequence: 10134 was used, so 10135 follows, filled up with
    // zeros to eight digits.
    QCOMPARE(database.run(u"select next_receipt('LSA') as it"_s).first().text(u"it"), u"LSA00010135"_s);
}

// Those in the shared folder have to be found when the shop chooses another one.
void InstallAgainTest::foldersOfFiles()
{
    TestShop shop;
    Database &database = shop.database();
    // inside.pdf is listed in S_StoredFile, the other two files aren't. One of those is a bare
    // name and the other a Windows path; the raw string leaves its backslashes as they are.
    database.runScript(R"(
        update gsetup set shurz = '/mnt/files/' where shezmc = '图片存储路径';
        insert into S_StoredFile (FileName) values ('inside.pdf');
        insert into S_PictureLibrary_File (PictureName) values ('note.pdf'), ('inside.pdf');
        insert into S_InfoFileLibrary (RowGuid, InfoFileName) values ('1', 'E:\picture\licence.pdf'), ('2', 'inside.pdf');
        delete from installed_corrections where name = 'folders of files';)");
    bringUpToDate(database);
    // nullif() turns an empty path into null, which concat_ws() skips, so such a file shows as its
    // bare name without a slash in front.
    const Rows places = database.run(uR"(
        select string_agg(place, ' ' order by place) as it
        from (select concat_ws('/', nullif(PicturePath, ''), PictureName) as place from S_PictureLibrary_File
              union all select InfoFileName from S_InfoFileLibrary) f)"_s);
    // The two files outside the database now name the shared folder in full, and of the Windows
    // path just the file's name is kept. inside.pdf stays as it was in both tables, as it isn't
    // looked for in a folder.
    QCOMPARE(
        places.first().text(u"it"), u"/mnt/files/file/licence.pdf /mnt/files/file/note.pdf inside.pdf inside.pdf"_s);
}

// Runs without a graphical session, as the tests need no windows. The moc file has to be included
// below because the class with Q_OBJECT is declared in this source file.
QTEST_GUILESS_MAIN(InstallAgainTest)
#include "InstallAgainTest.moc"
