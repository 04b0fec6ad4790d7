-- What is no quantity, amount or price gets in by no way, and whoever tries is told.
\ir posting/invariants.sql
\ir posting/documents.sql
\ir posting/expect.sql
\ir posting/till.sql
\o /dev/null
select expect('columns that take anything', (select string_agg(table_name || '.' || column_name, ' ') from information_schema.columns
    where table_schema = 'public' and column_name in ('shl', 'bhshl', 'shpshl', 'zhmshl', 'psshl') and (data_type, numeric_scale) is not distinct from ('numeric', null)
      and domain_name is null and table_name in (select tablename from pg_tables)), null);
select open_bill() as bill \gset
select scan(:'bill', '01010001');
select refused(replace(way, 'BILL', :'bill'), '1', words) from (values
    ($$select scan('BILL', '01010001', 0.125)$$, '数量 0.125 最多两位小数'),
    ($$update tmp_pos_mxls set shl = 0.004 where lshh = 'BILL'$$, '数量 0.004 最多两位小数'),
    ($$update tmp_pos_mxls set dj = -1 where lshh = 'BILL'$$, '单价 -1 不能小于零'),
    ($$update tmp_pos_jels set shkje = 16.805 where lshh = 'BILL'$$, '金额 16.805 最多两位小数'),
    ($$select move_stock('X', 1, 'SPH00000001', 'HWI00000001', chkshl => 0.004)$$, '数量 0.004 最多两位小数'),
    ($$select save('220', jsonb_build_object('dwbh', (select max(dwbh) from mchk)), '[{"spid": "SPH00000001", "shl": 0.125, "hshj": 9, "hw": "HWI00000001"}]')$$, '最多两位小数'),
    ($$insert into temp_PanDian_Input_Records (RowGuid, shpshl) values ('X', -12)$$, '实盘数量 -12 不能小于零'),
    ($$insert into pdmx (djbh, dj_sn, shpshl) values ('X', 1, -12)$$, '实盘数量 -12 不能小于零')) t(way, words);
\o
select * from faults;
