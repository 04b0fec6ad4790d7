-- Month ends: each closing follows from the last one and from the ledger, nothing is lost between them.
\ir posting/invariants.sql
\ir posting/documents.sql
\ir posting/expect.sql
\o /dev/null
\set goods SPH00000001
\set hall HWI00000001
update mchk set xsxde = 0;
select min(dwbh) as one, max(dwbh) as two from mchk where dwbh <> 'DWI00010000' \gset
select to_char(current_date, 'yyyy-mm-dd') as today, to_char(current_date, 'yyyy') as year,
       to_char(current_date, 'mm') as month, to_char(current_date + 1, 'yyyy-mm-dd') as tomorrow,
       to_char(current_date + 40, 'yyyy') as next_year, to_char(current_date + 40, 'mm') as next_month \gset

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
select refused(format('select ymjz_proc(%L, %L, %L)', :'tomorrow', :'year', :'month'), '3', '已经结转');
select refused(format('select ymjz_proc(%L, %L, %L)', :'today', :'next_year', :'next_month'), '3', '必须晚于');

-- Posted on the closing day, after the closing: belongs to the next one.
select red_reverse(:'sale');
select save('220', jsonb_build_object('dwbh', :'two'),
            jsonb_build_array(jsonb_build_object('spid', :'goods', 'shl', 1, 'hshj', 20, 'hw', :'hall')));
select ymjz_proc(:'tomorrow', :'next_year', :'next_month');
insert into faults select 'second closing', what from unlike_the_shop((select maxbh from maxbh where biaoshi = 'JZH'));
select expect('sold in the second month', (select cksl from ymjzhk where spid = :'goods' order by jzhh desc limit 1),
              -9.00);
select expect('written down',
              (select count(*) from closed_stock where jzhh = (select maxbh from maxbh where biaoshi = 'JZH')), 2);

-- A year of months in which nothing moves.
select ymjz_proc(to_char(current_date + 40 * n, 'yyyy-mm-dd'), n::text, '13') from generate_series(2, 14) n;
insert into faults select 'a year later', what from unlike_the_shop((select maxbh from maxbh where biaoshi = 'JZH'));
select expect('with all goods', (select count(*) from jzlsk where whole = ''), 2);
select after('some closings');
\o
select * from faults;
