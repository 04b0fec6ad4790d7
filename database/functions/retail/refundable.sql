-- The lines of a sale by its slip number: what was sold, and what refunds have left of it, paid and waiting ones.
create or replace function refundable(xiaoph text) returns table (lshh text, plh integer, sold numeric, shl numeric)
language sql stable as $$
    select l.lshh, l.plh, l.shl,
           l.shl + coalesce((select sum(r.shl) from retmxls r
                             where (r.sale_xiaoph, r.sale_plh) = (refundable.xiaoph, l.plh) and r.sale_xiaoph <> ''), 0)
                 + coalesce((select sum(w.shl) from pos_mxls w where (w.sale_xiaoph, w.sale_plh) = (refundable.xiaoph, l.plh)), 0)
    from retmast m join retmxls l on l.lshh = m.lshh
    where m.xiaoph = refundable.xiaoph and m.djlx <> '814' and l.shl > 0;
$$;
