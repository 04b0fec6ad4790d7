-- Notes in a paid bill what has earned its gifts and low prices, for the day on which something comes back: the promotion may be gone by then.
create or replace function keep_conditions(lshh text) returns void
language plpgsql as $$
begin
    update pos_mxls l set (cxshl, zengpshl, cxje) = (c.cxshl, c.zengpshl, c.cxje)
    from pos_mxls t
    cross join lateral (
        select m.* from cuxfamx m
        where m.spid = t.spid and m.youxj = case t.youxj when 98 then 3 else t.youxj end and t.cxfabh in ('', m.cxfabh)
          and (m.youxj <> 95 or m.cxshl <= (select sum(o.shl) from pos_mxls o where (o.lshh, o.spid) = (t.lshh, t.spid)))
        order by case when m.youxj = 95 then m.cxshl end desc, m.cxfabh desc, m.plh limit 1) c
    where t.lshh = keep_conditions.lshh and (t.youxj in (4, 5, 7, 95) or (t.youxj = 98 and t.ysje = 0))
      and (l.lshh, l.plh) = (t.lshh, t.plh);
end $$;
