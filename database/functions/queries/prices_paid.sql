-- At which prices a goods has come in, newest first, at what is agreed by now.
create or replace function prices_paid(spid text)
returns table (rq text, djbh text, pihao text, dj numeric, hshj numeric, shl numeric, dwmch text, danwbh text, dw text,
               jlgg text, lshj numeric)
language sql stable as $$
    select c.rq, c.djbh, y.pihao, net_of_tax(p.price, y.shlv, 5), p.price, p.quantity, m.dwmch, m.danwbh, y.dw, y.jlgg,
           g.lshj
    from ywmxk y join cwk c on c.djbh = y.djbh join spkfk g on g.spid = y.spid join mchk m on m.dwbh = c.dwbh
    cross join lateral agreed_prices(y.djbh, y.dj_sn) p
    where y.spid = prices_paid.spid
      and left(c.djbh, 3) in (select b.djbs from S_BillPosting b
                              where b.partner in ('supplier', 'own') and b.movement <> 'price')
    order by c.djbh desc, y.dj_sn;
$$;
