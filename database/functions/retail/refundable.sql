-- The lines of a sale by its slip number: what was sold, and what refunds have left of it.
create or replace function refundable(xiaoph text) returns table (lshh text, plh integer, sold numeric, shl numeric)
language sql stable as $$
    select l.lshh, l.plh, l.shl,
           l.shl + coalesce((select sum(r.shl) from sold_lines r
                             where (r.sale_xiaoph, r.sale_plh) = (refundable.xiaoph, l.plh) and r.sale_xiaoph <> ''), 0)
    from sold_bills m join sold_lines l on l.lshh = m.lshh
    where m.xiaoph = refundable.xiaoph and m.djlx <> '814' and l.shl > 0;
$$;
