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
do $$
begin
    perform dblink_connect('till' || n, format('dbname=%s host=%s user=%s', current_database(), current_setting('unix_socket_directories'), current_user))
    from till;
    perform dblink_send_query('till' || n, format('select try(%L)', format('select pay(%L)', bill))) from till;
end $$;
create table answer as select n, (select refusal from dblink_get_result('till' || n) as (refusal text)) from till;

select expect('sold', (select count(*) from answer where refusal = ''), 5::bigint);
select expect('refused', (select count(*) from answer where refusal like '%库存不足%'), 3::bigint);
select expect('left', stock('01110008'), 0.00);
select after('eight tills');
\o
select * from faults;
