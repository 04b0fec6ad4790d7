-- What is no quantity, amount or price gets in by no way, and whoever tries is told.
\ir posting/invariants.sql
\ir posting/documents.sql
\ir posting/expect.sql
\ir posting/till.sql
\o /dev/null
select expect('columns that take anything',
              (select string_agg(c.table_name || '.' || c.column_name, ' ') from information_schema.columns c
    where c.table_schema = 'public' and c.domain_name is null and (c.data_type, c.numeric_scale) is not distinct
    from ('numeric', null)
      and c.column_name in ('shl', 'bhshl', 'shpshl', 'zhmshl', 'psshl', 'hshjj', 'huiytj')
      and c.table_name in (select tablename from pg_tables) and c.table_name <> 'xs_spxsphb'), null);
select open_bill() as bill \gset
select scan(:'bill', '01010001');
select max(dwbh) as partner from mchk \gset
select save('120', jsonb_build_object('dwbh', (select min(dwbh) from mchk), 'hw', 'HWI00000001'),
            '[{"spid": "SPH00000001", "shl": 9, "hshj": 5, "hw": "HWI00000001", "pihao": "N1", "sxrq": "2040-01"}]');
select save('220', jsonb_build_object('dwbh', :'partner'),
            '[{"spid": "SPH00000001", "shl": 3, "hshj": 9, "hw": "HWI00000001", "pihao": "N1"}]') as sale \gset
create temp table ways (call text, words text);
insert into ways values
    ($$select scan('BILL', '01010001', 0.125)$$, '数量 0.125 最多两位小数'),
    ($$update tmp_pos_mxls set shl = 0.004 where lshh = 'BILL'$$, '数量 0.004 最多两位小数'),
    ($$update tmp_pos_mxls set dj = -1 where lshh = 'BILL'$$, '单价 -1 不能小于零'),
    ($$update tmp_pos_jels set shkje = 16.805 where lshh = 'BILL'$$, '金额 16.805 最多两位小数'),
    ($$insert into temp_posRefundmxls (RowGuid, shl) values ('X', 0.5001)$$, '数量 0.5001 最多两位小数'),
    ($$select move_stock('X', 1, 'SPH00000001', 'HWI00000001', chkshl => 0.004)$$, '数量 0.004 最多两位小数'),
    ($$insert into temp_PanDian_Input_Records (RowGuid, shpshl) values ('X', -12)$$, '实盘数量 -12 不能小于零'),
    ($$insert into pdmx (djbh, dj_sn, shpshl) values ('X', 1, -12)$$, '实盘数量 -12 不能小于零'),
    ($$update spkfk set lshj = -5$$, '单价 -5 不能小于零'),
    ($$insert into temp_cuxfamx (cxfabh, cxjg) values ('X', -5)$$, '单价 -5 不能小于零'),
    ($$insert into temp_PleaseGoodsDetail (clientid, bhshl) values ('X', 0.125)$$, '报货数量 0.125 不能小于零，最多两位小数'),
    ($$insert into SmartQuoteGoodsSumList (bhshl) values (-5)$$, '报货数量 -5 不能小于零'),
    ($$insert into temp_ZhiYuan_PaySheetDetail (clientid, OtherAdd) values ('X', 0.125)$$, '金额 0.125 最多两位小数'),
    ($$insert into DAT_ZhiYuan_Pay (ZhyID, BasePay) values ('X', -3000)$$, '工资项目 -3000 不能小于零'),
    ($$insert into temp_ZhiYuan_PaySheetDetail (clientid, TiChengRate) values ('X', 300)$$, '提成比例 300% 不在 0 到 100 之间'),
    ($$update S_ConfigList set ChildItemInputValue = '0.88' where ChildItemName = '会员日全场折扣扣率'$$, '会员日全场折扣扣率不能是 0.88'),
    ($$update gsetup set shurz = '0.13' where shezmc = '缺省税率'$$, '缺省税率不能是 0.13'),
    ($$update gsetup set shurz = '好' where shezmc = '启用商品促销'$$, '启用商品促销不能是 好');
-- Documents of all kinds, as they are typed: the goods is named, or else the value.
insert into ways
select format($f$select save(%L, '{"dwbh": "%s", "dchw": "HWI00000001", "drhw": "HWI00000002"}',
                             '[{"spid": "SPH00000001", "hw": "HWI00000001", %s}]')$f$,
              type, :'partner', line), words
from unnest('{100,110,120,210,220,420}'::text[]) type,
     (values ('"shl": 0.125, "hshj": 9', '最多两位小数'), ('"shl": -1, "hshj": 9', '”的数量必须大于零'), ('"shl": 1, "hshj": -9', '”的单价不能小于零')) l(line, words);
select refused(replace(call, 'BILL', :'bill'), '1', words) from ways;

-- What goes back and what a correction takes off is less than nothing, rightly.
select save('217', jsonb_build_object('dwbh', :'partner'),
            jsonb_build_array(jsonb_build_object('spid', 'SPH00000001', 'shl', 3, 'yhshj', 9, 'nhshj', 8,
    'hshj', -1, 'dj', -0.88, 'je', -2.65, 'hsje', -3, 'hw', 'HWI00000001', 'xgdjbh', :'sale', 'recnum',
    1))) as corrected \gset
select expect('a difference',
              (select concat_ws(' ', trim_scale(hshj), trim_scale(hsje)) from ywmxk where djbh = :'corrected'), '-1 -3');
\o
select * from faults;
