-- What an open refund of a sale pays back: what was paid less the price of what stays, without cents. What earlier
-- parts have got too little by that comes with the last one, which brings all that is left. Where an offer has counted
-- the pieces, who makes the refund says what those that stay cost, and how much less that is than before (cuxiao).
create or replace function refund_due(lshh text, xiaoph text) returns numeric
language sql stable as $$
    select case when s.pieces > 0 then least(greatest(round(least(g.money, p.paid - s.worth), 1), 0), p.open)
                else p.open end
    from (select sum(b.sshje) as paid, paid_for_goods(refund_due.xiaoph) as open
          from sale_and_refunds(refund_due.xiaoph) b) p
    cross join (
        select max(m.cuxiao ->> 'stays') as stays, coalesce(max(cast(m.cuxiao ->> 'less' as numeric)),
                                                            sum(l.yhje - l.sshje)) as money
        from tmp_pos_mast m join tmp_pos_mxls l on l.lshh = m.lshh where m.lshh = refund_due.lshh) g
    cross join lateral (
        select sum(r.shl) filter (where l.shl > 0) as pieces,
               round(coalesce(cast(g.stays as numeric), sum((l.sshje - l.yhje) * r.shl / l.shl)), 2) as worth
        from sold_bills m
        join sold_lines l on l.lshh = m.lshh
        left join refundable(refund_due.xiaoph) f on f.plh = l.plh
        cross join lateral (
            select coalesce(f.shl, l.shl) + coalesce(sum(b.shl), 0) as shl from tmp_pos_mxls b
            where (b.lshh, b.sale_plh) = (refund_due.lshh, l.plh)) r
        where m.xiaoph = refund_due.xiaoph and m.djlx <> '814') s;
$$;
