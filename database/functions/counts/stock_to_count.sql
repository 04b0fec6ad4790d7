-- The stock of a location by goods and batch number, as a count sheet shows it: what lies on the shelf, and may be booked. Of empty
-- batches only those of which there could be a box left: they haven't expired, or nothing newer has come.
create or replace function stock_to_count(hw text)
returns table (spid text, pihao text, sxrq text, baozhiqi text, zhmshl numeric, zhmje numeric, chbdj numeric, GuidPiCi text)
language sql stable as $$
    select b.spid, b.pihao, max(b.sxrq), max(b.baozhiqi), sum(b.shl), round(sum(b.shl * b.cost), 2),
           round(coalesce(sum(b.shl * b.cost) / nullif(sum(b.shl), 0), max(b.cost)), 5),
           (array_agg(b.GuidPiCi order by b.rq desc, b.GuidPiCi desc))[1]
    from (select v.*, row_number() over (partition by v.spid order by v.rq desc, v.GuidPiCi desc) = 1 as is_newest
          from batches_left v where v.hw = stock_to_count.hw) b
    join usable_goods using (spid)
    where b.shl <> 0 or b.is_newest or b.sxrq <> '' and not expired(b.sxrq)
    group by b.spid, b.pihao;
$$;
