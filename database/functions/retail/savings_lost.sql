-- How much too cheap the goods are that stay of a sale, once so many pieces of its lines have come back ({"line": pieces}): alone
-- they would have cost more, since the offer on them counted the others.
create or replace function savings_lost(xiaoph text, back jsonb default '{}') returns numeric
language sql stable as $$
    with line as (
        select l.*, f.shl - coalesce(cast(savings_lost.back ->> cast(f.plh as text) as numeric), 0) as rest
        from refundable(savings_lost.xiaoph) f join sold_lines l on (l.lshh, l.plh) = (f.lshh, f.plh)
        where l.youxj in (7, 8, 95) or (l.youxj = 4 and l.sshje > 0)),
    article as (
        select spid, youxj, case when youxj = 4 then cxfabh end as bundle, max(cxshl) as needed, max(cxje) as saving,
               max(lshj) as listed, sum(shl) as sold, sum(sshje) as paid, sum(rest) as rest, sum(rest * sshje / shl) as worth
        from line group by 1, 2, 3),
    kept as (
        select a.*, min(trunc(a.rest / nullif(a.needed, 0))) over (partition by a.bundle) * a.needed as bundled,
               least(a.listed, (select g.huiytj from spkfk g                                           -- members have a price of their own
                                where g.spid = a.spid and g.is_hysp = '是' and g.huiytj > 0
                                  and exists (select from sold_bills b where b.xiaoph = savings_lost.xiaoph and b.djlx <> '814' and b.cardid <> ''))
                    ) as usual
        from article a)
    select coalesce(sum(greatest(round(c.alone - k.worth, 2), 0)), 0)
    from kept k
    cross join lateral (select case
        when k.youxj = 8 then k.paid / (k.sold - trunc(k.sold / 2) / 2) * (k.rest - trunc(k.rest / 2) / 2)
        when k.needed <= 0 or (k.youxj = 95 and k.rest >= k.needed) then k.worth
        when k.youxj = 4 then k.bundled * k.paid / k.sold + (k.rest - k.bundled) * k.usual
        when k.youxj = 7 then (k.paid + trunc(k.sold / k.needed) * k.saving) / k.sold * k.rest - trunc(k.rest / k.needed) * k.saving
        else k.rest * coalesce((select k.listed * m.cxkoul / 100 from cuxfamx m                       -- a lower grade may still be reached
                                where (m.spid, m.youxj) = (k.spid, 95) and m.cxshl <= k.rest order by m.cxshl desc limit 1),
                               k.usual) end as alone) c
    where k.rest > 0 and (k.rest < k.sold or k.youxj = 4);
$$;
