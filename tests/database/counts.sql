-- Count sheets of both kinds and split packs, with the invariants behind each step.
\ir posting/invariants.sql
\ir posting/documents.sql
\ir posting/expect.sql
\o /dev/null
\set hall HWI00000001
select zhhsp_spid as pack, chlsp_spid as loose, chlxs as units from chlspdymx order by zhhsp_spid limit 1 \gset
select coalesce(sum(shl), 0) as had from Store_pihao_pici where spid = :'pack' and hw = :'hall' \gset
select save('120', jsonb_build_object('dwbh', (select min(dwbh) from mchk), 'hw', :'hall'), jsonb_build_array(
    jsonb_build_object('spid', :'pack', 'shl', 10, 'hshj', 11.3, 'hw', :'hall', 'pihao', 'N1', 'sxrq', '2040-01'),
    jsonb_build_object('spid', :'pack', 'shl', 10, 'hshj', 11.3, 'hw', :'hall', 'pihao', 'N2', 'sxrq', '2041-01')));

-- Whatever class goods have, one sheet for each class has them all.
update spkfk set FlfaID = 'a class of another shop' where spid = :'pack';
select expect('goods of all classes', (
                  select count(*) from S_Info_Flfamx c, goods_of_class('商品分类', c.ID)
                  where c.FlfaCode = 'spkfk' and c.PID = 'RootNode'),
              (select count(*) from spkfk));

-- Made, counted at two workstations while the shop goes on selling, posted once.
select SBP_PanDian_New_GetRecords('lock', 'jwh', :'hall', '否', 'ALL');
select djbh_new as sheet
from SBP_PanDian_New_SaveRecords('lock', '', '', '', :'hall', '', '否', 'ALL', 'ALL', '全部', '测试') \gset
select expect('a repeat makes no second sheet',
              (select djbh_new from SBP_PanDian_New_SaveRecords('lock', '', '', '', :'hall', '', '否', 'ALL', 'ALL', '全部', '测试')), :'sheet'::text);
select refused(format('select SBP_PanDian_Tally_pdb(%L, %L, %L, %L, %L, %L)', 'PC1', :'sheet', '', '', '', '测试'), '1',
               '还没有录入实盘');
select SBP_PanDian_Input_GetRecords(:'sheet', 'PC1', '是'), SBP_PanDian_Input_GetRecords(:'sheet', 'PC2', '否');
create function count(pc text, batch text, counted numeric) returns void
language sql as $$
    update temp_PanDian_Input_Records
    set shpshl = counted, shpje = round(counted * chbdj, 2), psshl = zhmshl - counted,
        psje = zhmje - round(counted * chbdj, 2),
                                          IsNo_PanDian = '是', PanDian_Flag = '是' where clientid = pc and pihao = batch;
$$;
select count('PC1', 'N1', 7), count('PC2', 'N2', 12);
select SBP_PanDian_Input_Save_pdb('PC1'), SBP_PanDian_Input_Save_pdb('PC2');
create function sell(goods text, batch text, pieces numeric) returns void
language sql as $$
    select save('220', jsonb_build_object('dwbh', (select max(dwbh) from mchk)), jsonb_build_array(
        jsonb_build_object('spid', goods, 'shl', pieces, 'hshj', 20, 'hw', hw, 'guidpici', GuidPiCi)))
            from Store_pihao_pici where pihao = batch;
$$;
select sell(:'pack', 'N1', 1), count('PC1', 'N1', 7),
       SBP_PanDian_Input_Save_pdb('PC1'); -- the same number again: one was found
select sell(:'pack', 'N1', 4);
select SBP_PanDian_Tally_GetRecords(:'sheet', 'PC1');
select expect('lines to post', (select count(*) from temp_PanDian_Tally_Records), 2::bigint);
select expect('goods are posted with all their batches', post_differences(:'sheet', 1), 0);
select refused(format('select SBP_PanDian_Input_GetRecords(%L, %L, %L)', :'sheet', 'PC1', '是'), '3', '正在记账');
select SBP_PanDian_Tally_pdb('PC1', :'sheet', '2026-01-31', '', '', '测试');
select after('count posted');
select expect('its head has all differences', (select je from cwk where djbh = :'sheet'),
              (select sum(chkje) from splsk where djbh = :'sheet'));
select expect('of the day that the keeper names', (select rq from cwk where djbh = :'sheet'), '2026-01-31');
select expect('batches',
              (select string_agg(pihao || shl, ' ' order by pihao) from Store_pihao_pici where pihao in ('N1', 'N2')), 'N13.00 N212.00');
select refused(format('select SBP_PanDian_Tally_pdb(%L, %L, %L, %L, %L, %L)', 'PC1', :'sheet', '', '', '', '测试'), '3',
               '已经记账');
select refused(format('select SBP_PanDian_Input_GetRecords(%L, %L, %L)', :'sheet', 'PC1', '是'), '3', '已经记账');

-- The older sheet: what nobody counted goes, the rest is posted.
insert into pdhz (djbh, djbs, djlx, hw, pdbz) values ('CPD90000001', 'CPD', '324', :'hall', '否');
insert into pdmx (djbh, dj_sn, hw, spid, pihao, psshl, psje, pdbz)
values ('CPD90000001', 1, :'hall', :'pack', 'N2', 2, 20, '是'), ('CPD90000001', 2, :'hall', :'pack', 'N1', 3, 30, '否');
select SBP_PanDian_jizhang('CPD90000001', '测试');
select after('older count posted');
select expect('sheet closed',
              (select pdbz || psje || (select count(*) from pdmx where djbh = h.djbh) from pdhz h where djbh = 'CPD90000001'), '是20.001');

-- What is on the shelf when it is counted is what the books say after the posting, on sheets of either kind, whatever happens between.
insert into spkfk (spid, spbh, spmch, dw, jingd, shlv, hshjj) select 'SPC' || n, 'C' || n, '试品' || n, '盒', '经销', 13, 5
from generate_series(1, 8) n;
select save('130', '{"dwbh": "DWI00010000", "hw": "HWI00000001"}',
            jsonb_agg(jsonb_build_object('spid', 'SPC' || n, 'shl', 10, 'hshj', 5, 'hw', 'HWI00000001', 'pihao',
                                         'C' || n || p)))
from generate_series(1, 8) n, unnest(array['', 'B']) p where p = '' or n = 6;
create function new_sheet(key text) returns text
language plpgsql as $$
begin
    perform SBP_PanDian_New_GetRecords(key, 'jwh', 'HWI00000001', '否', 'ALL');
    return (select djbh_new
            from SBP_PanDian_New_SaveRecords(key, '', '', '', 'HWI00000001', '', '否', 'ALL', 'ALL', '全部', '测试'));
end $$;
create function old_sheet() returns text
language sql as $$ select djbh_new
    from huoweizl, save_old_count('324', jsonb_build_object('huowname', huowname)::text, '所有商品', 'ALL', '测试')
    where hw = 'HWI00000001' $$;
create function count_line(sheet text, batch text, pieces numeric) returns void
language sql as $$
    update pdmx m set shpshl = pieces, pdbz = '是' where (m.djbh, m.pihao) = (sheet, batch);
    update Base_PanDian_New_mx m set shpshl = pieces, IsNo_PanDian = '是' where (m.djbh, m.pihao) = (sheet, batch);
$$;
create function lose(goods text, pieces numeric) returns void
language sql as $$
    select save('316', '{"hw": "HWI00000001"}',
                jsonb_build_array(jsonb_build_object('spid', goods, 'baosshl', pieces, 'syje', pieces * 5, 'hw',
                                                     'HWI00000001'))) $$;
select new_sheet('one') as one, new_sheet('two') as two, old_sheet() as old \gset
select lose('SPC1', 3), lose('SPC2', 3);
update sphwph set pihao = 'right' where pihao = 'C3';
update sphwph set pihao = 'C6' where pihao = 'C6B';
select count_line(:'one', 'C1', 7), count_line(:'old', 'C2', 7), count_line(:'one', 'C3', 10),
       count_line(:'old', 'C3', 10), count_line(:'old', 'C6', 9), count_line(:'old', 'C6B', 10);
select count_line(sheet, 'C4', 8), count_line(sheet, 'C5', 10), count_line(sheet, 'C7', 0)
from unnest(array[:'one', :'two', :'old']) sheet;
select count_line(sheet, 'C8', 10) from unnest(array[:'two', :'old']) sheet;
select count_line(:'one', 'C8', 8); -- two have gone meanwhile
select lose('SPC5', 1);
update sphwph set (pihao, sxrq) = ('right', '2041-01') where pihao = 'C4';
select SBP_PanDian_Input_GetRecords(:'one', 'PC3', '是');
select expect('who counts again looks for the right number',
              (select pihao || shpshl from temp_PanDian_Input_Records where spid = 'SPC4' and clientid = 'PC3'), 'right8');
select SBP_PanDian_Tally_GetRecords(:'one', 'PC3');
select post_count(:'one');
select expect('its date, wherever the sheet is shown', array_agg(concat(s.pihao, s.sxrq)), array['right2041-01', 'right2041-01', 'right2041-01'])
from (select pihao, sxrq from temp_PanDian_Input_Records where spid = 'SPC4' and clientid = 'PC3'
      union all select pihao, sxrq from temp_PanDian_Tally_Records where spid = 'SPC4' and clientid = 'PC3'
      union all select pihao, sxrq from Base_PanDian_New_mx where (djbh, spid) = (:'one', 'SPC4')) s;
delete from sphwph where pihao = 'C7'; -- nothing is left of it
select post_count(:'two');
select post_count(:'old');
select after('three sheets posted');
select expect('on the shelf',
              (select string_agg(trim_scale(hwshl) || '', ' ' order by spid) from hwsp where spid like 'SPC%'), '7 7 10 8 9 19 0 8');

-- A sheet waits with its other portions while another one is posted: the last look counts, whichever was begun first.
select new_sheet('first') as first, new_sheet('last') as last, new_sheet('early') as early,
       new_sheet('late') as late \gset
select count_line(:'first', batch, 6) from unnest(array['C1', 'C2']) batch;
select count_line(:'last', batch, 5) from unnest(array['C1', 'C2']) batch;
select post_differences(:'last', 1), post_count(:'first'), post_count(:'last');
select count_line(:'early', batch, 6) from unnest(array['C5', 'C8', 'right']) batch;
select count_line(:'late', batch, 5) from unnest(array['C5', 'C8', 'right']) batch;
update spkfk set beactive = '否' where spid = 'SPC8';        -- the others don't wait for it
select expect('three of four wait', post_differences(:'early', 1), 3);
update spkfk set beactive = '是' where spid = 'SPC8';
select post_count(:'late'), post_differences(:'early', 1), post_count(:'early');
select new_sheet('morning') as morning \gset
select count_line(:'morning', 'C1', 3), count_line(:'morning', 'C2', 3);
select save('323', '{"hw": "HWI00000001"}',
            jsonb_agg(jsonb_build_object('spid', spid, 'hw', hw, 'guidpici', GuidPiCi, 'pihao', pihao, 'shpshl', 5 - n,
                                         'pdbz', '是')))
from (select p.*, row_number() over (order by spid) - 1 as n from Store_pihao_pici p where pihao in ('C1', 'C2')) p;
update ywmxk set LastModifyDateTime = LastModifyDateTime + interval '1 second' where djbh like 'CPD%';
select post_count(:'morning');
select after('two sheets posted at once');
select expect('of two looks the last',
              (select string_agg(trim_scale(hwshl) || '', ' ' order by spid) from hwsp where spid like 'SPC%'), '5 4 5 5 5 19 0 5');

-- Two have counted 4 of 5 on a document, and 2 are sold before they save it.
select jsonb_build_array(to_jsonb(b)
                         || jsonb_build_object('spid', spid, 'hw', hw, 'guidpici', GuidPiCi, 'pihao', pihao, 'shpshl',
                                               4, 'pdbz', '是')) as counted
from Store_pihao_pici cross join lateral book_stock(spid, hw, pihao) b where pihao = 'C1' \gset
select sell('SPC1', 'C1', 2), save('323', '{"hw": "HWI00000001"}', :'counted'),
       save('323', '{"hw": "HWI00000001"}', :'counted');
select after('documents with a count from before');
select expect('less what was sold', (select hwshl from hwsp where spid = 'SPC1'), 2.00);

-- Of a document and a sheet the last look counts, whichever is saved first.
select new_sheet('noon') as noon, new_sheet('night') as night \gset
select jsonb_build_array(to_jsonb(b)
                         || jsonb_build_object('spid', spid, 'hw', hw, 'guidpici', GuidPiCi, 'pihao', pihao, 'shpshl',
                                               1, 'pdbz', '是')) as one
from Store_pihao_pici cross join lateral book_stock(spid, hw, pihao) b where pihao = 'C1' \gset
select jsonb_build_array(to_jsonb(b)
                         || jsonb_build_object('spid', spid, 'hw', hw, 'guidpici', GuidPiCi, 'pihao', pihao, 'shpshl',
                                               1, 'pdbz', '是')) as other
from Store_pihao_pici cross join lateral book_stock(spid, hw, pihao) b where pihao = 'C2' \gset
select count_line(:'noon', 'C1', 2), count_line(:'night', 'C2', 4);
select post_count(:'noon'), save('323', '{"hw": "HWI00000001"}', :'one'),
       save('323', '{"hw": "HWI00000001"}', :'other'), post_count(:'night');
select after('documents with an older look');
select expect('as somebody has seen since',
              (select string_agg(trim_scale(hwshl) || '', ' ' order by spid) from hwsp where spid in ('SPC1', 'SPC2')), '2 4');

-- Boxes of two deliveries with one number can't be told apart: 4 and 3 are there, and 2 in all are left.
select save('130', '{"dwbh": "DWI00010000", "hw": "HWI00000001"}',
            '[{"spid": "SPC2", "shl": 3, "hshj": 5, "hw": "HWI00000001", "pihao": "C2"}]');
select save('323', '{"hw": "HWI00000001"}',
            jsonb_build_array(jsonb_build_object('spid', spid, 'hw', hw, 'guidpici', GuidPiCi, 'pihao', pihao, 'shpshl',
                                                 2, 'pdbz', '是')))
from Store_pihao_pici where pihao = 'C2' and shl = 4;
select after('two deliveries counted as one');
select expect('what is left', (select hwshl from hwsp where spid = 'SPC2'), 2.00);

-- Two boxes of one article with different numbers are two things, whoever looks at them and however the numbers were typed.
select save('130', '{"dwbh": "DWI00010000", "hw": "HWI00000001"}',
            '[{"spid": "SPC7", "shl": 5, "hshj": 5, "hw": "HWI00000001", "pihao": "D1"},
    {"spid": "SPC7", "shl": 5, "hshj": 5, "hw": "HWI00000001", "pihao": "D2"}]');
select jsonb_build_array(to_jsonb(b)
                         || '{"spid": "SPC7", "hw": "HWI00000001", "pihao": "D1", "shpshl": 3, "pdbz": "是"}') as first
from book_stock('SPC7', 'HWI00000001', 'D1') b \gset
select save('323', '{"hw": "HWI00000001"}',
            '[{"spid": "SPC7", "hw": "HWI00000001", "pihao": "D2", "shpshl": 4, "pdbz": "是"}]');
select save('323', '{"hw": "HWI00000001"}', :'first');
select after('two numbers counted');
select expect('three and four', (select hwshl from hwsp where spid = 'SPC7'), 7.00);

-- What lies in two places of a shelf is one look: a later one silences both parts.
select jsonb_build_array(to_jsonb(b) || part, part) as parts
from book_stock('SPC7', 'HWI00000001', 'D1') b,
    cast('{"spid": "SPC7", "hw": "HWI00000001", "pihao": "D1", "shpshl": 1, "pdbz": "是"}' as jsonb) part \gset
select save('323', '{"hw": "HWI00000001"}',
            '[{"spid": "SPC7", "hw": "HWI00000001", "pihao": "D1", "shpshl": 5, "pdbz": "是"}]');
select save('323', '{"hw": "HWI00000001"}', :'parts');
select after('two parts counted before');
select expect('five and four', (select hwshl from hwsp where spid = 'SPC7'), 9.00);

-- A later look holds also when the number that it named has been corrected since.
select new_sheet('before') as before \gset
select count_line(:'before', 'D2', 4);
select save('323', '{"hw": "HWI00000001"}',
            '[{"spid": "SPC7", "hw": "HWI00000001", "pihao": "D2", "shpshl": 2, "pdbz": "是"}]');
update sphwph set pihao = 'D3' where pihao = 'D2';
select post_count(:'before');
select after('number corrected after a count'),
       expect('five and two', (select hwshl from hwsp where spid = 'SPC7'), 7.00);

-- Nor does it stay with an empty batch that has the old number still.
select save('120', jsonb_build_object('dwbh', (select min(dwbh) from mchk), 'hw', 'HWI00000001'),
            '[{"spid": "SPC7", "shl": 2, "hshj": 5, "hw": "HWI00000001", "pihao": "D5", "sxrq": "2098-01"}]');
insert into Store_pihao_pici (GuidPiCi, pici_from, hw, spid, shl, pihao, sxrq, rq)
values ('~', '~', 'HWI00000001', 'SPC7', 0, 'D5', '2098-01', to_char(current_date, 'yyyy-mm-dd'));
select old_sheet() as renamed \gset
select count_line(:'renamed', 'D5', 3);
update Store_pihao_pici set pihao = 'D6' where pihao = 'D5' and shl = 2;
select post_count(:'renamed');
select expect('found with the others', (select shl from Store_pihao_pici where pihao = 'D6'), 3.00);

-- Split packs: as many as there are, at the same value.
select kcje as value from spkfjc where spid = :'pack' \gset
select kcshl as loose_before, kcje as loose_value from spkfjc where spid = :'loose' \gset
select expect('opened by hand', (select "return" from SBP_ls_ChaiLing(:'pack', 'WWW', call_id => 'x')), '0');
select expect('the same press opens no second one',
              (select "return" from SBP_ls_ChaiLing(:'pack', 'WWW', call_id => 'x')), '0');
select after('pack opened');
select expect('units', (select kcshl - :loose_before from spkfjc where spid = :'loose'), :units::numeric);
select expect('value moved',
              (select kcje - :loose_value from spkfjc where spid = :'loose') + (select kcje from spkfjc where spid = :'pack'), :value);
select expect('more than there are', (select split_pack(:'pack', 1000)) > 0, true);
select after('all packs opened');
select expect('none left', (select "return" from SBP_ls_ChaiLing(:'pack', 'WWW')), '666');
\o
select * from faults;
