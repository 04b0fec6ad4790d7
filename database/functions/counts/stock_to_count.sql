-- The stock of a location by goods and batch number, as a count sheet shows it: without what paid bills still wait to take,
-- for that has left the shelf.
create or replace function stock_to_count(hw text)
returns table (spid text, pihao text, sxrq text, baozhiqi text, zhmshl numeric, zhmje numeric, chbdj numeric)
language sql stable as $$
    select b.spid, b.pihao, max(b.sxrq), max(b.baozhiqi), sum(b.shl - w.shl), round(sum(b.shl - w.shl) * p.price, 2), p.price
    from Store_pihao_pici b
    join spkfk g on g.spid = b.spid
    left join hwsp s on s.hw = b.hw and s.spid = b.spid
    cross join lateral (select case when g.chbjs = '个别计价' then b.gebjj else coalesce(s.chbdj, 0) end as price) p
    cross join lateral (select coalesce(sum(m.shl), 0) as shl from pos_mxls m where m.spid = b.spid and m.GuidPiCi = b.GuidPiCi and m.shl > 0) w
    where b.hw = stock_to_count.hw
    group by b.spid, b.pihao, p.price;
$$;
