-- The sold lines that can still be taken back, at the price that was paid after the bill's rebate.
create or replace function SBP_ls_pos_RefundSelect(
    BeginDate text, SelectItem text, InputParam text, fdbs text, mkbh text default 'A') returns setof temp_posRefundmxls
language sql stable as $$
    with sale as materialized ( -- the few of the day, before their lines are looked at
        select m.lshh, m.xiaoph from sold_bills m
        where m.rq = BeginDate and m.djlx <> '814'
          and (SelectItem = '商品' or right(m.xiaoph, length(trim(InputParam))) = upper(trim(InputParam))))
    select new_guid(), '', m.xiaoph, l.plh, l.spbh, l.spmch, coalesce(g.shpchd, ''), l.shpgg, f.shl,
           case when l.yhje = 0 then l.dj else round((l.sshje - l.yhje) / l.shl, 4) end, p.sshje - p.yhje,
           case when l.ysje = 0 then 0 else l.lshj end, p.ysje, f.sold, l.pihao
    from sale m
    join sold_lines l on l.lshh = m.lshh and l.rq = BeginDate and (SelectItem = '小票号' or l.spid in (
        select a.spid from spkfk a where a.spid = trim(InputParam) or a.spbh = upper(trim(InputParam))))
    join lateral refundable(m.xiaoph) f on f.plh = l.plh
    left join spkfk g on g.spid = l.spid
    cross join lateral refund_part(m.xiaoph, l.plh, f.shl) p
    where f.shl > 0
    order by m.xiaoph, l.plh;
$$;
