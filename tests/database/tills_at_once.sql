\ir posting/invariants.sql
\ir posting/expect.sql
\ir posting/till.sql
\o /dev/null

-- Eight tills have scanned one box each, five are there, and none may be sold that isn't. All pay at the same moment.
create extension dblink;
create function try(call text) returns text
language plpgsql as $$
begin
    execute call;
    return '';
exception when sqlstate 'RF001' then
    return sqlerrm;
end $$;
update gsetup set shurz = '否' where shezmc = '允许零售负库存';
select stock('01110008') - 5 as surplus \gset
select open_bill() as bill \gset
select scan(:'bill', '01110008', :surplus);
select pay(:'bill');

create table till as select n, open_bill() as bill from generate_series(1, 8) n;
select scan(bill, '01110008') from till;
create table answer (n integer, refusal text);
create procedure pay_at_once()
language plpgsql as $$
begin
    perform dblink_connect('till' || n,
                           format('dbname=%s host=%s user=%s', current_database(),
                                  current_setting('unix_socket_directories'), current_user))
    from till;
    commit;
    perform dblink_send_query('till' || n, format('select try(%L)', format('select pay(%L)', bill))) from till;
    delete from answer;
    insert into answer select n, (select refusal from dblink_get_result('till' || n) as (refusal text)) from till;
    perform dblink_disconnect('till' || n) from till;
end $$;
call pay_at_once();

select expect('sold', (select count(*) from answer where refusal = ''), 5::bigint);
select expect('refused', (select count(*) from answer where refusal like '%库存不足%'), 3::bigint);
select expect('left', stock('01110008'), 0.00);
select after('eight tills');

-- All have the same priced slip in front of them.
select open_bill('813', 'LHJ') as slip \gset
select scan(:'slip', '01020001', 2);
update tmp_pos_mast set sshje = 33.6 where lshh = :'slip';
select SBP_ls_rq_huajia(:'slip', 'LSA', '');
update till set bill = (select lshh_new from SBP_ls_huajia_jiesuan(:'slip', 'T0' || n, 'WWW', 'ZYI00000009'));
call pay_at_once();
select expect('paid for the slip', (select count(*) from answer where refusal = ''), 1::bigint);
select expect('found it gone', (select count(*) from answer where refusal like '%已经结算%'), 7::bigint);

-- And the same two boxes that a customer brings back.
select xiaoph from retmast order by lshh desc limit 1 \gset
insert into temp_posRefundmxls (RowGuid, clientid, xiaoph, plh, shl) select n, n, :'xiaoph', 1, 2 from till;
update till set bill = (select lshh_new
                        from SBP_ls_pos_RefundTally(n::text, :'xiaoph', 'T0' || n, 'ZYI00000009', '早班', 'WWW'));
call pay_at_once();
select expect('paid back', (select count(*) from answer where refusal = ''), 1::bigint);
select expect('came too late', (select count(*) from answer where refusal like '%只剩 0 可退%'), 7::bigint);
select after('one slip, one refund');
\o
select * from faults;
