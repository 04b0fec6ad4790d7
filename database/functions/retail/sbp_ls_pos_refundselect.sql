-- The sold lines that can still be taken back, at the price that was paid after the bill's rebate.
create or replace function SBP_ls_pos_RefundSelect(
    BeginDate text, SelectItem text, InputParam text, fdbs text, mkbh text default 'A') returns setof temp_posRefundmxls
language sql stable as $$
    with sale as materialized ( -- the few of the day, before their lines are looked at
        select m.lshh, m.xiaoph, m.yhje from sold_bills m
        where m.rq = BeginDate and m.djlx <> '814'
          and (SelectItem = '商品' or right(m.xiaoph, length(trim(InputParam))) = upper(trim(InputParam))))
    select new_guid(), '', m.xiaoph, l.plh, l.spbh, l.spmch, coalesce(g.shpchd, ''), l.shpgg, f.shl, p.dj, round(p.dj * f.shl, 2),
           l.lshj, round(l.lshj * f.shl, 2), f.sold
    from sale m
    join sold_lines l on l.lshh = m.lshh and l.rq = BeginDate and (SelectItem = '小票号' or l.spid = trim(InputParam))
    join lateral refundable(m.xiaoph) f on f.plh = l.plh
    left join spkfk g on g.spid = l.spid
    cross join lateral (select case when m.yhje = 0 then l.dj else round(paid_share(m.lshh) * l.dj, 4) end as dj) p
    where f.shl > 0
    order by m.xiaoph, l.plh;
$$;
