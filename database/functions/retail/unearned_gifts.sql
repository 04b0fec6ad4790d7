-- The gifts of a sale that its rest doesn't earn, once so many pieces of its lines have come back ({"line": pieces}).
create or replace function unearned_gifts(xiaoph text, back jsonb) returns table (plh integer, spid text, shl numeric)
language sql stable as $$
    with kept as (
        select l.*, l.sshje / l.shl as price, f.shl - coalesce(cast(unearned_gifts.back ->> cast(f.plh as text) as numeric), 0) as rest
        from refundable(unearned_gifts.xiaoph) f join sold_lines l on (l.lshh, l.plh) = (f.lshh, f.plh)),
    gift as (
        select k.plh, k.spid, k.youxj, k.rest, case k.youxj
            when 98 then (select case when sum(o.rest) >= k.cxshl then round(sum(o.rest) / k.cxshl * k.zengpshl, 2) else 0 end
                          from kept o where o.spid = k.spid and o.youxj not in (4, 98))
            when 5 then (select trunc(coalesce(sum(o.rest * o.price), 0) / k.cxje) from kept o where o.youxj not in (5, 99))
            else (select k.cxshl * coalesce(min(w.times), 0)
                  from (select trunc(sum(o.rest) / max(o.cxshl)) as times from kept o
                        where o.cxfabh = k.cxfabh and o.price > 0 and o.cxshl > 0 group by o.spid) w) end as earned
        from kept k
        where (k.youxj = 98 and k.cxshl > 0) or (k.youxj = 5 and k.cxje > 0) or (k.youxj = 4 and k.price = 0 and k.cxfabh <> ''))
    select g.plh, g.spid, least(g.rest, g.beyond)
    from (select *, sum(rest) over (partition by gift.youxj, gift.spid order by gift.plh) - coalesce(earned, 0) as beyond from gift) g
    where least(g.rest, g.beyond) > 0;
$$;
