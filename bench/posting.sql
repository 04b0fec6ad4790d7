-- How long the server takes to post, in a shop that bench/shop.sql has filled: psql -q -f bench/posting.sql. Leaves the shop as it
-- was, but for the numbers drawn.
begin;
set local client_min_messages = warning;
\ir ../tests/database/posting/invariants.sql
\ir ../tests/database/posting/documents.sql
\ir ../tests/database/posting/expect.sql
\ir ../tests/database/posting/till.sql

-- Milliseconds of a call with all that the commit adds to it.
create function timed(call text) returns numeric
language plpgsql as $$
declare
    begun timestamptz := clock_timestamp();
begin
    execute call;
    set constraints all immediate;
    set constraints all deferred;
    return round(1000 * extract(epoch from clock_timestamp() - begun), 1);
end $$;
savepoint full_shop;

create temp table bills as select open_bill() as bill, n from generate_series(1, 200) n;
select scan(bill, '88' || lpad((1 + (n * 997 + line * 4999) % 50000)::text, 6, '0')) from bills
cross join generate_series(1, 10) line \g /dev/null
create temp table took as select timed(format('select pay(%L)', bill)) as ms from bills;
select 'a retail bill of ten lines, paid and posted' as posting,
       percentile_disc(0.5) within group (order by ms) as "median ms",
       percentile_disc(0.95) within group (order by ms) as "95 % below" from took;

create function purchase(lines integer) returns numeric
language plpgsql as $$
declare
    gzid constant text := next_number('LGZ');
    bought jsonb := jsonb_build_object('gzid', gzid, 'shl', 10, 'hw', 'HWI00000001', 'pihao', 'N', 'sxrq', '2040-01');
begin
    insert into dj_gzrec (gzid, djbhbs) values (gzid, 'JHA120');
    insert into tmp_dj_mast (gzid, fieldname, fieldvalue) select gzid, key, value
    from jsonb_each_text(jsonb_build_object(
        'rq', to_char(current_date, 'yyyy-mm-dd'), 'username', '测试', 'dwbh',
        (select min(dwbh) from mchk where dwbh <> 'DWI00010000'), 'hw', 'HWI00000001'));
    perform insert_row('tmp_dj_JHA120', amounts(bought || jsonb_build_object('hshj', g.hshjj)) || bought
                       || jsonb_build_object('spid', g.spid, 'hshj', g.hshjj, 'dj_sn', g.n, 'dj_sort', g.n, 'rowguid',
                                             new_guid()))
    from (select spid, hshjj, row_number() over () as n from spkfk where spid like 'SPB%'
          order by md5(spid || random()) limit lines) g;
    return timed(format('select store_document(%L, ''120'')', gzid));
end $$;
select 'a purchase of 500 lines' as posting, percentile_disc(0.5) within group (order by ms) as "median ms",
       percentile_disc(0.95) within group (order by ms) as "95 % below"
from (select purchase(500) as ms from generate_series(1, 7)) p;
rollback to full_shop;

-- Everything but the last 200,000 ledger rows is closed already.
select rq as until from (select rq from splsk where yjzh = '否' order by plh desc offset 200000 limit 1) r \gset
select timed(format('select ymjz_proc(%L, %L, %L)', :'until', '2000', '01')) as first_closing \gset
select count(*) as rows from splsk where yjzh = '否' \gset
savepoint a_month;
select timed('select ymjz_proc(to_char(current_date, ''yyyy-mm-dd''), ''2000'', ''02'')') as ms \gset
rollback to a_month;
select 'a month of ' || :'rows' || ' rows closed' as posting, :ms as ms, timed($$
    update splsk set (yjzh, jzhh) = ('是', '-') where yjzh = '否';
    update zhbuzhye set (yjzh, jzhh) = ('是', '-') where yjzh = '否';
    create temp table moved as
        select spid, hw, sum(rkshl) as rkshl, sum(rkje) as rkje, sum(chkshl) as chkshl, sum(chkje) as chkje,
               sum(xshe) as xshe
                               from splsk where jzhh = '-' group by spid, hw$$) as "bare ms";
rollback;
