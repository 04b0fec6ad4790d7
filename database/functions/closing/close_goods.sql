-- The closing figures of goods and locations: last closing + in - out = balance. Only of what has moved, unless all are
-- wanted.
create or replace function close_goods(jzhh text, last_one text, all_goods boolean) returns void
language sql volatile as $$
    insert into closed_stock (jzhh, hw, spid, bqrsh, bqrj, cgsl, cgje, cksl, ckcb, bqxsshl, bqxscbje, bqysh, bqye,
                              xshje, xsml)
    select close_goods.jzhh, m.hw, m.spid, coalesce(m.rk, 0), coalesce(m.rkje, 0), coalesce(m.cg, 0),
           coalesce(m.cgje, 0), m.ck, m.ckje, coalesce(m.xs, 0), coalesce(m.xscb, 0), m.shl, m.je, coalesce(m.xse, 0),
           coalesce(m.xsml, 0)
    from (select * from closed_movements(close_goods.jzhh, false) union all select *
          from closed_movements(close_goods.jzhh, true)) m;
    insert into closed_stock (jzhh, hw, spid, bqysh, bqye)
    select close_goods.jzhh, s.hw, s.spid, s.bqysh, s.bqye from stock_at_closing s
    where all_goods and s.jzhh = last_one and (s.bqysh, s.bqye) <> (0, 0)
      and not exists (select from closed_stock c where (c.jzhh, c.hw, c.spid) = (close_goods.jzhh, s.hw, s.spid));

    insert into ymhwjzhz (jzhh, hw, shqjzhshl, shqjzhje, bqrsh, bqrj, cgsl, cgje, cksl, ckcb, bqxsshl, bqxscbje, bqysh,
                          bqye, xshje, xsml)
    select close_goods.jzhh, hw, o.shl, o.je, coalesce(m.bqrsh, 0), coalesce(m.bqrj, 0), coalesce(m.cgsl, 0),
           coalesce(m.cgje, 0), coalesce(m.cksl, 0),
           coalesce(m.ckcb, 0), coalesce(m.bqxsshl, 0), coalesce(m.bqxscbje, 0), o.shl + coalesce(m.bqrsh - m.cksl, 0),
           o.je + coalesce(m.bqrj - m.ckcb, 0), coalesce(m.xshje, 0), coalesce(m.xsml, 0)
    from (select c.hw, sum(c.bqrsh) as bqrsh, sum(c.bqrj) as bqrj, sum(c.cgsl) as cgsl, sum(c.cgje) as cgje,
                 sum(c.cksl) as cksl, sum(c.ckcb) as ckcb, sum(c.bqxsshl) as bqxsshl, sum(c.bqxscbje) as bqxscbje,
                 sum(c.xshje) as xshje, sum(c.xsml) as xsml
          from closed_stock c where c.jzhh = close_goods.jzhh and c.hw <> '' group by c.hw) m
    full join (select * from ymhwjzhz h where h.jzhh = last_one) l using (hw)
    cross join lateral (select coalesce(l.bqysh, 0) as shl, coalesce(l.bqye, 0) as je) o;
$$;
