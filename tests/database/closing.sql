-- Month ends: each closing follows from the last one and from the ledger, nothing is lost between them.
\ir posting/invariants.sql
\ir posting/documents.sql
\ir posting/expect.sql
\ir posting/till.sql
\o /dev/null
\set goods SPH00000001
\set hall HWI00000001
update mchk set xsxde = 0;
select min(dwbh) as one, max(dwbh) as two from mchk where dwbh <> 'DWI00010000' \gset
select to_char(current_date, 'yyyy-mm-dd') as today, to_char(current_date, 'yyyy') as year,
       to_char(current_date, 'mm') as month, to_char(current_date + 1, 'yyyy-mm-dd') as tomorrow,
       to_char(current_date + 40, 'yyyy') as next_year, to_char(current_date + 40, 'mm') as next_month \gset

-- So many days later; before, when the clock has gone back.
create function later(days integer) returns void
language sql as $$
    update splsk set rq = to_char(cast(rq as date) - days, 'yyyy-mm-dd');
    update zhbuzhye set rq = to_char(cast(rq as date) - days, 'yyyy-mm-dd');
    update jzlsk set jzrq = to_char(cast(jzrq as date) - days, 'yyyy-mm-dd');
$$;

-- What a closing says must be what stock and partners say at that moment.
create function unlike_the_shop(number text) returns table (what text)
language sql as $$
    select 'goods ' || spid from (select * from ymjzhk where jzhh = number) c full join spkfjc f using (spid)
    where (coalesce(bqysh, 0), coalesce(bqye, 0)) <> (coalesce(kcshl, 0), coalesce(kcje, 0))
    union all
    select concat_ws(' ', 'location', hw, spid) from (select * from ymhwjzmx where jzhh = number) c
    full join hwsp f using (hw, spid)
    where (coalesce(bqysh, 0), coalesce(bqye, 0)) <> (coalesce(hwshl, 0), coalesce(hwje, 0))
    union all
    select 'in and out ' || spid from ymjzhk
    where jzhh = number and (bqysh, bqye) <> (shqjzhshl + bqrsh - cksl, shqjzhje + bqrj - ckcb)
    union all
    select 'partner ' || dwbh from mchk left join xshymjzhk x using (dwbh) left join gjymjzhk g using (dwbh, jzhh)
    where x.jzhh = number and (x.bqye, coalesce(g.bqye, 0)) <> (yshye, yfye) or (yshjzh, yfjzh) <> (yshye, yfye);
$$;

select save('120', jsonb_build_object('dwbh', :'one', 'hw', :'hall'),
            jsonb_build_array(jsonb_build_object('spid', :'goods', 'shl', 100, 'hshj', 10, 'hw', :'hall')));
select save('220', jsonb_build_object('dwbh', :'two'),
            jsonb_build_array(jsonb_build_object('spid', :'goods', 'shl', 10, 'hshj', 20, 'hw', :'hall'))) as sale \gset
select save('314', jsonb_build_object('dchw', :'hall', 'drhw', 'HWI00000002'),
            jsonb_build_array(jsonb_build_object('spid', :'goods', 'shl', 12)));
select ymjz_proc(:'today', :'year', :'month');
insert into faults select 'first closing', what from unlike_the_shop((select maxbh from maxbh where biaoshi = 'JZH'));
select expect('a move out is an issue there', (select cksl from ymhwjzmx where spid = :'goods' and hw = :'hall'),
              22.00);
select expect('and none of the goods', (select cksl from ymjzhk where spid = :'goods'), 10.00);
select refused(format('select ymjz_proc(%L, %L, %L)', :'today', :'year', :'month'), '3', '已经结转');
select refused(format('select ymjz_proc(%L, %L, %L)', :'tomorrow', :'next_year', :'next_month'), '1', '还没有到');
select refused(format('select ymjz_proc(%L, %L, %L)', :'today', :'next_year', :'next_month'), '3', '必须晚于');

-- Posted on the closing day, after the closing: belongs to the next one.
select red_reverse(:'sale');
select save('220', jsonb_build_object('dwbh', :'two'),
            jsonb_build_array(jsonb_build_object('spid', :'goods', 'shl', 1, 'hshj', 20, 'hw', :'hall')));
select later(1), ymjz_proc(:'today', :'next_year', :'next_month');
insert into faults select 'second closing', what from unlike_the_shop((select maxbh from maxbh where biaoshi = 'JZH'));
select expect('sold in the second month', (select cksl from ymjzhk where spid = :'goods' order by jzhh desc limit 1),
              -9.00);
select expect('written down',
              (select count(*) from closed_stock where jzhh = (select maxbh from maxbh where biaoshi = 'JZH')), 2);

-- A year of months in which nothing moves.
select later(40), ymjz_proc(:'today', n::text, '13') from generate_series(2, 14) n;
insert into faults select 'a year later', what from unlike_the_shop((select maxbh from maxbh where biaoshi = 'JZH'));
select expect('with all goods', (select count(*) from jzlsk where whole = ''), 2);
select after('some closings');

-- The server's clock says an earlier day than the books. Nothing is booked into a closed month, nor before what was there.
select later(-300), to_char(current_date + 300, 'yyyy-mm-dd') as closed \gset
select save('220', jsonb_build_object('dwbh', :'two'),
            jsonb_build_array(jsonb_build_object('spid', :'goods', 'shl', 2, 'hshj', 20, 'hw', :'hall'))) as sale \gset
select expect('its day', (select string_agg(distinct rq, ' ') from (select rq from splsk where djbh = :'sale'
    union all select rq from zhbuzhye where djbh = :'sale' union all select rq from mxysyf where djbh = :'sale') b),
              :'closed');
select after('a clock that has gone back');
select refused(format('select ymjz_proc(%L, %L, %L)', :'today', 'A', '13'), '6', '请先核对服务器的日期');
-- It was ahead, and is right since yesterday: what it has closed is open again, and the months go on from here.
select save('120', jsonb_build_object('dwbh', :'one', 'hw', :'hall'),
            jsonb_build_array(jsonb_build_object('spid', 'SPH00000002', 'shl', 1, 'hshj', 1, 'hw', :'hall'))) as next \gset
update splsk set rq = to_char(current_date - 1, 'yyyy-mm-dd') where djbh = :'next';
select mend_days();
select expect('the day of the sale', (select rq from splsk where djbh = :'sale'),
              to_char(current_date - 1, 'yyyy-mm-dd'));
select ymjz_proc(:'today', 'once more', '13');
insert into faults select 'after the clock', what
from unlike_the_shop((select maxbh from maxbh where biaoshi = 'JZH'));
select expect('days to come', (select count(*) from splsk where rq > :'today'), 0);
select after('a clock that was ahead');
-- Then only money had moved: the goods of a bill on credit wait for the evening.
select open_bill() as bill \gset
select scan(:'bill', '01020001'), pay(:'bill', '{"欠款": 16.8}', '6WWW00001', at_once => false);
update pos_mast set rq = :'tomorrow';
update qianzhz set rq = :'tomorrow';
update zhbuzhye set rq = :'tomorrow' where djbh = :'bill';
select expect('the day ahead', day_ahead(), :'tomorrow');
select mend_days();
select expect('the day of the bill', concat_ws(' ', m.rq, q.rq, day_ahead()), :'today' || ' ' || :'today' || ' ')
from pos_mast m join qianzhz q using (lshh);

-- Its battery was empty, and it stands before the first day in the books: their last one counts, for bills and expiry.
select later(-300);
select greatest(max(s.rq), (select max(jzrq) from jzlsk)) as last from splsk s \gset
select open_bill() as bill \gset
select scan(:'bill', '01020003'), pay(:'bill');
select expect('the last known day', (select rq from retmast where lshh = :'bill'), :'last');
select expect('expired by then', expired(:'last') and not expired(to_char(cast(:'last' as date) + 1, 'yyyy-mm-dd')), true);
\o
select * from faults;
