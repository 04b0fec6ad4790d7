-- The closing figures of goods and locations: last closing + in - out = balance.
create or replace function close_goods(jzhh text, last_one text) returns void
language sql volatile as $$
    insert into ymjzhk (jzhh, spid, shqjzhshl, shqjzhje, bqrsh, bqrj, cgsl, cgje, cksl, ckcb, bqxsshl, bqxscbje, bqysh, bqye, xshje, xsml)
    select close_goods.jzhh, spid, coalesce(o.bqysh, 0), coalesce(o.bqye, 0), coalesce(m.rk, 0), coalesce(m.rkje, 0), coalesce(m.cg, 0),
           coalesce(m.cgje, 0), coalesce(m.ck, 0), coalesce(m.ckje, 0), coalesce(m.xs, 0), coalesce(m.xscb, 0),
           coalesce(o.bqysh, 0) + coalesce(m.rk, 0) - coalesce(m.ck, 0), coalesce(o.bqye, 0) + coalesce(m.rkje, 0) - coalesce(m.ckje, 0),
           coalesce(m.xse, 0), coalesce(m.xsml, 0)
    from (select * from ymjzhk p where p.jzhh = last_one and (p.bqysh, p.bqye) <> (0, 0)) o
    full join closed_movements(close_goods.jzhh, false) m using (spid);

    insert into ymhwjzmx (jzhh, hw, spid, shqjzhshl, shqjzhje, bqrsh, bqrj, cgsl, cgje, cksl, ckcb, bqxsshl, bqxscbje, bqysh, bqye, xshje, xsml)
    select close_goods.jzhh, hw, spid, coalesce(o.bqysh, 0), coalesce(o.bqye, 0), coalesce(m.rk, 0), coalesce(m.rkje, 0), coalesce(m.cg, 0),
           coalesce(m.cgje, 0), coalesce(m.ck, 0), coalesce(m.ckje, 0), coalesce(m.xs, 0), coalesce(m.xscb, 0),
           coalesce(o.bqysh, 0) + coalesce(m.rk, 0) - coalesce(m.ck, 0), coalesce(o.bqye, 0) + coalesce(m.rkje, 0) - coalesce(m.ckje, 0),
           coalesce(m.xse, 0), coalesce(m.xsml, 0)
    from (select * from ymhwjzmx p where p.jzhh = last_one and (p.bqysh, p.bqye) <> (0, 0)) o
    full join closed_movements(close_goods.jzhh, true) m using (hw, spid);

    insert into ymhwjzhz (jzhh, hw, shqjzhshl, shqjzhje, bqrsh, bqrj, cgsl, cgje, cksl, ckcb, bqxsshl, bqxscbje, bqysh, bqye, xshje, xsml)
    select close_goods.jzhh, d.hw, sum(d.shqjzhshl), sum(d.shqjzhje), sum(d.bqrsh), sum(d.bqrj), sum(d.cgsl), sum(d.cgje), sum(d.cksl), sum(d.ckcb),
           sum(d.bqxsshl), sum(d.bqxscbje), sum(d.bqysh), sum(d.bqye), sum(d.xshje), sum(d.xsml)
    from ymhwjzmx d where d.jzhh = close_goods.jzhh group by d.hw;

    -- Prices and rates follow from the figures.
    update ymjzhk d set shqjzdj = coalesce(round(d.shqjzhje / nullif(d.shqjzhshl, 0), 5), 0), jcdj = coalesce(round(d.bqye / nullif(d.bqysh, 0), 5), 0),
                        mll = coalesce(round(d.xsml * 100 / nullif(d.xshje, 0), 2), 0), xshe = d.xshje, ml = d.xsml
    where d.jzhh = close_goods.jzhh;
    update ymhwjzmx d set shqjzdj = coalesce(round(d.shqjzhje / nullif(d.shqjzhshl, 0), 5), 0), jcdj = coalesce(round(d.bqye / nullif(d.bqysh, 0), 5), 0),
                          mll = coalesce(round(d.xsml * 100 / nullif(d.xshje, 0), 2), 0), xshe = d.xshje, ml = d.xsml
    where d.jzhh = close_goods.jzhh;
$$;
