-- Notes in a paid bill what has earned its gifts, for the day on which something comes back: the promotion may be gone by then.
create or replace function keep_conditions(lshh text) returns void
language sql as $$
    update pos_mxls l set (cxshl, zengpshl, cxje) = (c.cxshl, c.zengpshl, c.cxje)
    from pos_mxls t
    cross join lateral (
        select m.* from cuxfamx m
        where m.spid = t.spid and m.youxj = case t.youxj when 98 then 3 else t.youxj end and t.cxfabh in ('', m.cxfabh)
        order by m.cxfabh desc, m.plh limit 1) c
    where t.lshh = keep_conditions.lshh and (t.youxj in (4, 5) or (t.youxj = 98 and t.ysje = 0))
      and (l.lshh, l.plh) = (t.lshh, t.plh);
$$;
