-- The stock of a location by goods and batch number, as a count sheet shows it: what lies on the shelf, and may be booked.
create or replace function stock_to_count(hw text)
returns table (spid text, pihao text, sxrq text, baozhiqi text, zhmshl numeric, zhmje numeric, chbdj numeric, GuidPiCi text)
language sql stable as $$
    select b.spid, b.pihao, max(b.sxrq), max(b.baozhiqi), sum(b.shl), round(sum(b.shl * p.price), 2),
           round(coalesce(sum(b.shl * p.price) / nullif(sum(b.shl), 0), max(p.price)), 5),
           (array_agg(b.GuidPiCi order by b.rq desc, b.GuidPiCi desc))[1]
    from batches_left b join usable_goods using (spid)
    cross join lateral (select unit_cost(b.spid, b.hw, b.GuidPiCi) as price) p
    where b.hw = stock_to_count.hw
    group by b.spid, b.pihao;
$$;
