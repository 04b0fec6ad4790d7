-- How long the server takes to post, in a shop that bench/shop.sql has filled: psql -f bench/posting.sql. Leaves the shop as it was,
-- but for the numbers drawn.
\ir ../tests/database/posting/invariants.sql
\ir ../tests/database/posting/documents.sql
\ir ../tests/database/posting/expect.sql
\ir ../tests/database/posting/till.sql
set client_min_messages = warning;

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

begin;
create temp table bills as select open_bill() as bill, n from generate_series(1, 200) n;
select scan(bill, '88' || lpad((1 + (n * 997 + line * 4999) % 50000)::text, 6, '0')) from bills cross join generate_series(1, 10) line \g /dev/null
create temp table took as select timed(format('select pay(%L)', bill)) as ms from bills;
select 'a retail bill of ten lines, paid and posted' as posting, percentile_disc(0.5) within group (order by ms) as "median ms",
       percentile_disc(0.95) within group (order by ms) as "95 % below" from took;

create function purchase(lines integer) returns numeric
language plpgsql as $$
declare
    ms numeric;
    goods jsonb := (select jsonb_agg(jsonb_build_object('spid', spid, 'shl', 10, 'hshj', hshjj, 'hw', 'HWI00000001', 'pihao', 'N', 'sxrq', '2040-01'))
                    from (select * from spkfk where spid like 'SPB%' order by md5(spid || random()) limit lines) g);
begin
    insert into tmp_dj_mast (gzid, fieldname, fieldvalue) select 'BENCH', key, value from jsonb_each_text(jsonb_build_object(
        'djbh', next_number('JHA'), 'dwbh', (select min(dwbh) from mchk), 'hw', 'HWI00000001'));
    perform put('tmp_dj_JHA120', amounts(l) || l || jsonb_build_object('gzid', 'BENCH', 'dj_sn', n, 'dj_sort', n)) from jsonb_array_elements(goods) with ordinality e(l, n);
    ms := timed('select SPBill_Tally(''BENCH'', ''120'')');
    delete from tmp_dj_mast where gzid = 'BENCH';
    delete from tmp_dj_JHA120 where gzid = 'BENCH';
    delete from dj_gzrec where gzid = 'BENCH';
    return ms;
end $$;
select 'a purchase of 500 lines' as posting, percentile_disc(0.5) within group (order by ms) as "median ms",
       percentile_disc(0.95) within group (order by ms) as "95 % below"
from (select purchase(500) as ms from generate_series(1, 7)) p;
rollback;

-- Everything but the last 200,000 ledger rows is closed already.
begin;
select rq as until from (select rq from splsk where yjzh = '否' order by plh desc offset 200000 limit 1) r \gset
select timed(format('select ymjz_proc(%L, %L, %L)', :'until', '2000', '01')) as first_closing \gset
select 'a month of ' || count(*) || ' rows closed' as posting, timed('select ymjz_proc(to_char(current_date, ''yyyy-mm-dd''), ''2000'', ''02'')') as ms from splsk where yjzh = '否';
rollback;
drop function broken, timed, open_bill, scan, pay, book, stock, save, put, amounts, red_reverse, expect, refused, after;
