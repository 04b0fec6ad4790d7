-- The shops of a chain have a database each. No two of them give the same number, and those of one rise.
select mark, n, serial
from (select m.mark, s.n, branch_serial(s.n, m.mark) as serial,
             lag(branch_serial(s.n, m.mark)) over (partition by m.mark order by s.n) as before
      from (values ('001'), ('ABC')) m(mark),
          (values (1::bigint), (10000), (99999), (100000), (100036), (40000000)) s(n)) t
where length(serial) <> 5 or mark || serial ~ '^[0-9]+$' or serial <= before; -- digits alone are the head office's

-- A shop that was a branch before goes on in its own series.
set statement_timeout = '10s';
do $$ begin perform go_on_behind('{MQHABC00007, MQH00012345}'); end $$;
reset statement_timeout;
select n from next_number('MQH') n where n <= 'MQH00012345';

alter table Chain_Info_FenDian disable trigger keep_used_branch_marks;
update Chain_Info_FenDian set fdID = 'FDI' || mark, fdbs = mark, IsNo_ZongDian = '否' from (values ('ABC')) m(mark);
select n from unnest(array[next_number('SPH'), next_number('XSL', 'XSLLSA'), next_number('MQH')])
    with ordinality n(n, place)
where n !~ (array['^SPHABC\d{5}$', '^XSLLSAABC\d{5}$', '^MQHABC\d{5}$'])[place];

-- What the head office changes about goods leaves those that a branch still has for sale, and costed as they were.
insert into spkfk (spid, spbh, chbjs, jingd) values ('SPT1', 'T1', '加权移动', '经销'), ('SPT2', 'T2', '加权移动', '经销');
insert into hwsp (hw, spid, hwshl) values ('HWI00000001', 'SPT1', 3), ('HWI00000001', 'SPT2', 0);
set session_replication_role = replica;
update spkfk set beactive = '清', chbjs = '个别计价', jingd = '联营' where spid like 'SPT_';
reset session_replication_role;
select spid, beactive, chbjs, jingd from spkfk where spid like 'SPT_'
except values ('SPT1', '是', '加权移动', '经销'), ('SPT2', '清', '个别计价', '联营');
-- A customer has brought a box back: it is sold again as soon as the head office sells such goods again.
update hwsp set hwshl = 1 where spid = 'SPT2';
set session_replication_role = replica;
update spkfk set beactive = '是' where spid = 'SPT2';
reset session_replication_role;
select beactive from spkfk where spid = 'SPT2' and beactive <> '是';

-- Nor does a partner go whose account here is open.
insert into mchk (dwbh, danwbh, dwmch, yshye) values ('DWT1', 'T1', '客户一', 5), ('DWT2', 'T2', '客户二', 0);
set session_replication_role = replica;
update mchk set beactive = '清' where dwbh like 'DWT_';
reset session_replication_role;
select dwbh, beactive from mchk where dwbh like 'DWT_' except values ('DWT1', '是'), ('DWT2', '清');

-- What a branch may not enter comes in by no way but from its head office.
update S_ConfigList set ChildItemInputValue = '否' where ChildItemName like '分店是否允许建%';
create temp table entered (tab text);
do $$
declare
    row text[];
begin
    foreach row slice 1 in array '{{spkfk, spid}, {mchk, dwbh}, {Base_Info_Card, CardID}}'::text[] loop
        begin
            execute format('insert into %s (%s) values (''T3'')', row[1], row[2]);
            insert into entered values (row[1]);
        exception when sqlstate 'RF001' then
        end;
    end loop;
end $$;
select tab from entered;
set session_replication_role = replica;
insert into spkfk (spid) values ('T3');
reset session_replication_role;
