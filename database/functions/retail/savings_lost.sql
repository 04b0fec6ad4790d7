-- How much too cheap the goods are that stay of a sale, once so many pieces of its lines have come back ({"line": pieces}): alone
-- they would have cost more, since the offer on them counted the others.
create or replace function savings_lost(xiaoph text, back jsonb default '{}') returns numeric
language sql stable as $$
    with line as (
        select l.*, f.shl - coalesce(cast(savings_lost.back ->> cast(f.plh as text) as numeric), 0) as rest
        from refundable(savings_lost.xiaoph) f join sold_lines l on (l.lshh, l.plh) = (f.lshh, f.plh)
        where l.youxj in (7, 8, 95)),
    article as (
        select spid, youxj, max(cxshl) as needed, max(cxje) as saving, max(lshj) as listed, sum(shl) as sold, sum(sshje) as paid,
               sum(rest) as rest, sum(rest * sshje / shl) as worth
        from line group by spid, youxj)
    select coalesce(sum(greatest(round(c.alone - a.worth, 2), 0)), 0)
    from article a
    cross join lateral (select case
        when a.youxj = 8 then a.paid / (a.sold - trunc(a.sold / 2) / 2) * (a.rest - trunc(a.rest / 2) / 2)
        when a.needed <= 0 or (a.youxj = 95 and a.rest >= a.needed) then a.worth
        when a.youxj = 7 then (a.paid + trunc(a.sold / a.needed) * a.saving) / a.sold * a.rest - trunc(a.rest / a.needed) * a.saving
        else a.rest * coalesce((select a.listed * m.cxkoul / 100 from cuxfamx m                       -- a lower grade may still be reached
                                where (m.spid, m.youxj) = (a.spid, 95) and m.cxshl <= a.rest order by m.cxshl desc limit 1),
                               (select least(a.listed, g.huiytj) from spkfk g                          -- members have a price of their own
                                where g.spid = a.spid and g.is_hysp = '是' and g.huiytj > 0
                                  and exists (select from sold_bills b where b.xiaoph = savings_lost.xiaoph and b.djlx <> '814' and b.cardid <> '')),
                               a.listed) end as alone) c
    where a.rest > 0 and a.rest < a.sold;
$$;
