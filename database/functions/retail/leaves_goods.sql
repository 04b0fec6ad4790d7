-- Whether something of a sale is left to bring back when this refund is booked.
create or replace function leaves_goods(lshh text, xiaoph text) returns boolean
language sql stable as $$
    select exists (
        select from refundable(leaves_goods.xiaoph) f
        where f.shl > (select coalesce(-sum(l.shl), 0) from tmp_pos_mxls l
                       where (l.lshh, l.sale_plh) = (leaves_goods.lshh, f.plh)));
$$;
