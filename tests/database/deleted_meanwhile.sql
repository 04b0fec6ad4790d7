-- Somebody deletes a location, a partner, goods or a branch at the moment when a delivery is saved to it, or changes how the goods are
-- costed: who is first wins, and the other one is told.
\ir posting/documents.sql
\o /dev/null
create extension dblink;
create function answer(call text) returns text
language plpgsql as $$
begin
    execute call;
    return 'done';
exception when sqlstate 'RF001' then
    return sqlerrm;
end $$;

-- What both are told when the second comes before the first has committed.
create function at_once(first text, second text) returns text
language plpgsql as $$
declare
    told text;
begin
    perform dblink_connect(who, format('dbname=%s host=%s user=%s', current_database(), current_setting('unix_socket_directories'), current_user))
    from unnest('{first,second}'::text[]) who;
    perform dblink_exec('first', 'begin');
    select a into told from dblink('first', format('select answer(%L)', first)) r(a text);
    perform dblink_send_query('second', format('select answer(%L)', second));
    perform pg_sleep(0.3);
    perform dblink_exec('first', 'commit');
    select told || ', ' || a into told from dblink_get_result('second') r(a text);
    perform dblink_disconnect(who) from unnest('{first,second}'::text[]) who;
    return told;
end $$;

create table pair as
select row_number() over () as n, what, delivery, change, delivery_first, case when delivery_first then words else told end as words
from (select format('select save(%L, %L, %L)', '120', '{"dwbh": "DWT%1$s"}', '[{"spid": "SPT%1$s", "shl": 1, "hshj": 5, "hw": "HWT%1$s", "pihao": "P"}]') as supplied,
             format('select save(%L, %L, %L)', '420', '{"to_fdbs": "T%1$s"}', '[{"spid": "SPH00000001", "shl": 1, "hw": "HWI00000003"}]') as sent) delivery
cross join lateral (values
    ('place', supplied, 'update huoweizl set beactive = ''清'' where hw = ''HWT%s''', '库存大于零', '已停用'),
    ('partner', supplied, 'update mchk set beactive = ''清'' where dwbh = ''DWT%s''', '结清以后', '已停用'),
    ('goods', supplied, 'update spkfk set beactive = ''清'' where spid = ''SPT%s''', '还有库存', '已停用'),
    ('costing', supplied, 'update spkfk set chbjs = ''个别计价'' where spid = ''SPT%s''', '还有库存', 'done'),
    ('branch', sent, 'delete from Chain_Info_FenDian where fdbs = ''T%s''', '已经有单据', '已删除'),
    ('mark', sent, 'update Chain_Info_FenDian set fdbs = ''ZZZ'' where fdbs = ''T%s''', '已经有单据', '已删除')) p(what, delivery, change, words, told)
cross join (values (true), (false)) o(delivery_first);
insert into huoweizl (hw, hwbh, huowname, fdbs) select 'HWT' || n, 'T' || n, '试品柜' || n, 'WWW' from pair;
insert into mchk (dwbh, danwbh, dwmch) select 'DWT' || n, 'T' || n, '试品公司' from pair;
insert into Chain_Info_FenDian (fdID, fdbs) select 'FDT' || n, 'T' || n from pair;
insert into spkfk (spid, spbh, spmch, dw, lshj, hshjj, shlv, jingd, gsp_yshshx)
select 'SPT' || n, 'T' || n, '试品', '盒', 10, 5, 13, '经销', '普通药品' from pair;
\o
select what, delivery_first, told
from pair
cross join format(delivery, n) sent
cross join format(change, n) changed
cross join at_once(case when delivery_first then sent else changed end, case when delivery_first then changed else sent end) told
where told not like 'done, %' || words || '%';

\o /dev/null
update S_Info_ZhiYuan set pass = 'x' where LoginName = 'zrn';
insert into S_JueSe_UserList (jsID, ZhyID) select 'admin', ZhyID from S_Info_ZhiYuan where LoginName = 'zrn';
\o
select 'administrators', told
from at_once('delete from S_JueSe_UserList where jsID = ''admin'' and ZhyID = ''admin''',
             'delete from S_JueSe_UserList where jsID = ''admin'' and ZhyID <> ''admin''') told
where told not like 'done, %至少要保留%';

\o /dev/null
insert into bmdoc (bmid, bmbh, bm) values ('BMT1', 'T1', '试验部'), ('BMT2', 'T2', '样品部');
\o
select 'department', told, words
from (values ('试验部', true, '试验部”已被删除'), ('样品部', false, '在用“样品部”')) d(bm, deleted_first, words)
cross join format('update bmdoc set beactive = ''清'', bm = bm || ''(删)'' where bm = %L', bm) deleted
cross join format('update S_Info_ZhiYuan set suoshubumen = %L where LoginName = ''zrn''', bm) chosen
cross join at_once(case when deleted_first then deleted else chosen end, case when deleted_first then chosen else deleted end) told
where told not like 'done, %' || words || '%';
