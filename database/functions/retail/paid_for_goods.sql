-- What the goods of a sale have cost and refunds have left of it. What was brought back beside them has paid a part.
create or replace function paid_for_goods(xiaoph text) returns numeric
language sql stable as $$
    select sum(b.sshje) - coalesce((
        select sum(l.sshje - l.yhje) from sold_bills m join sold_lines l on l.lshh = m.lshh
        where m.xiaoph = paid_for_goods.xiaoph and m.djlx <> '814' and l.shl < 0), 0)
    from sale_and_refunds(paid_for_goods.xiaoph) b;
$$;
