-- The closing figures of goods and locations: last closing + in - out = balance. Only of what has moved, unless all are wanted.
create or replace function close_goods(jzhh text, last_one text, all_goods boolean) returns void
language sql volatile as $$
    insert into closed_stock (jzhh, hw, spid, bqrsh, bqrj, cgsl, cgje, cksl, ckcb, bqxsshl, bqxscbje, bqysh, bqye, xshje, xsml)
    select close_goods.jzhh, hw, spid, coalesce(m.rk, 0), coalesce(m.rkje, 0), coalesce(m.cg, 0), coalesce(m.cgje, 0), coalesce(m.ck, 0),
           coalesce(m.ckje, 0), coalesce(m.xs, 0), coalesce(m.xscb, 0), coalesce(o.bqysh, 0) + coalesce(m.rk, 0) - coalesce(m.ck, 0),
           coalesce(o.bqye, 0) + coalesce(m.rkje, 0) - coalesce(m.ckje, 0), coalesce(m.xse, 0), coalesce(m.xsml, 0)
    from (select * from closed_movements(close_goods.jzhh, false) union all select * from closed_movements(close_goods.jzhh, true)) m
    full join (select * from stock_at_closing s where s.jzhh = last_one and (s.bqysh, s.bqye) <> (0, 0)) o using (hw, spid)
    where all_goods or m.spid is not null;

    insert into ymhwjzhz (jzhh, hw, shqjzhshl, shqjzhje, bqrsh, bqrj, cgsl, cgje, cksl, ckcb, bqxsshl, bqxscbje, bqysh, bqye, xshje, xsml)
    select close_goods.jzhh, d.hw, sum(d.shqjzhshl), sum(d.shqjzhje), sum(d.bqrsh), sum(d.bqrj), sum(d.cgsl), sum(d.cgje), sum(d.cksl), sum(d.ckcb),
           sum(d.bqxsshl), sum(d.bqxscbje), sum(d.bqysh), sum(d.bqye), sum(d.xshje), sum(d.xsml)
    from stock_at_closing d where d.jzhh = close_goods.jzhh and d.hw <> '' group by d.hw;
$$;
