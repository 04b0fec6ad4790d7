-- What so many pieces of a sold line come to: their share, or all that refunds have left of it when they are the last.
-- Refunds also keep offers back as a rebate: that of the sale is shared by pieces alone.
create or replace function refund_part(
    xiaoph text, plh integer, shl numeric, out ysje numeric, out sshje numeric, out je numeric, out yhje numeric)
language sql stable as $$
    select case when o.isLast then o.ysje else least(round(s.ysje * o.part, 2), o.ysje) end,
           case when o.isLast then o.sshje else least(round(s.sshje * o.part, 2), o.sshje) end,
           case when o.isLast then o.je else least(round(s.je * o.part, 2), o.je) end,
           round(s.yhje * (o.back + refund_part.shl) / s.shl, 2) - round(s.yhje * o.back / s.shl, 2)
    from sold_bills m
    join sold_lines s on s.lshh = m.lshh and s.plh = refund_part.plh
    cross join lateral (
        select refund_part.shl / s.shl as part, refund_part.shl >= s.shl + coalesce(sum(r.shl), 0) as isLast,
               s.ysje + coalesce(sum(r.ysje), 0) as ysje, s.sshje + coalesce(sum(r.sshje), 0) as sshje,
               s.je + coalesce(sum(r.je), 0) as je, -coalesce(sum(r.shl), 0) as back
        from sold_lines r where (r.sale_xiaoph, r.sale_plh) = (m.xiaoph, s.plh) and r.sale_xiaoph <> '') o
    where m.xiaoph = refund_part.xiaoph and m.djlx <> '814';
$$;
