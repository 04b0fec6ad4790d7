-- The closing balances of customers and suppliers, from the journals of 应收账款 and 应付账款.
create or replace function close_partners(jzhh text) returns void
language sql volatile as $$
    insert into xshymjzhk (jzhh, dwbh, shqjzh, bqjf, bqdf, bqye)
    select close_partners.jzhh, d.dwbh, d.yshjzh, coalesce(m.charged, 0), coalesce(m.settled, 0),
           d.yshjzh + coalesce(m.charged, 0) - coalesce(m.settled, 0)
    from mchk d left join closed_debts('receivable', close_partners.jzhh) m using (dwbh)
    where d.yshjzh <> 0 or m.dwbh is not null;
    insert into gjymjzhk (jzhh, dwbh, shqjzh, bqjf, bqdf, bqye)
    select close_partners.jzhh, d.dwbh, d.yfjzh, coalesce(m.charged, 0), coalesce(m.settled, 0),
           d.yfjzh + coalesce(m.charged, 0) - coalesce(m.settled, 0)
    from mchk d left join closed_debts('payable', close_partners.jzhh) m using (dwbh)
    where d.yfjzh <> 0 or m.dwbh is not null;

    select from mchk d order by d.dwbh collate "C" for update;      -- as postings do, and only now: they wait for it
    update mchk d set yshjzh = c.bqye from xshymjzhk c
    where c.jzhh = close_partners.jzhh and c.dwbh = d.dwbh and c.bqye <> d.yshjzh;
    update mchk d set yfjzh = c.bqye from gjymjzhk c
    where c.jzhh = close_partners.jzhh and c.dwbh = d.dwbh and c.bqye <> d.yfjzh;
$$;
