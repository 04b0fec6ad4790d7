-- The closing balances of customers and suppliers, from the journals of 应收账款 and 应付账款.
create or replace function close_partners(jzhh text, day text) returns void
language sql volatile as $$
    insert into xshymjzhk (jzhh, dwbh, shqjzh, bqjf, bqdf, bqye)
    select close_partners.jzhh, d.dwbh, d.yshjzh, coalesce(m.charged, 0), coalesce(m.settled, 0), d.yshjzh + coalesce(m.charged, 0) - coalesce(m.settled, 0)
    from mchk d left join open_debts('113', day) m using (dwbh) where d.yshjzh <> 0 or m.dwbh is not null;
    insert into gjymjzhk (jzhh, dwbh, shqjzh, bqjf, bqdf, bqye)
    select close_partners.jzhh, d.dwbh, d.yfjzh, coalesce(m.charged, 0), coalesce(m.settled, 0), d.yfjzh + coalesce(m.charged, 0) - coalesce(m.settled, 0)
    from mchk d left join open_debts('203', day) m using (dwbh) where d.yfjzh <> 0 or m.dwbh is not null;

    update mchk d set yshjzh = c.bqye from xshymjzhk c where c.jzhh = close_partners.jzhh and c.dwbh = d.dwbh and c.bqye <> d.yshjzh;
    update mchk d set yfjzh = c.bqye from gjymjzhk c where c.jzhh = close_partners.jzhh and c.dwbh = d.dwbh and c.bqye <> d.yfjzh;
$$;
