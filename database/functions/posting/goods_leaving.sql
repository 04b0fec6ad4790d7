-- What a document takes out of stock altogether, by batch. Counts aren't asked: they say what is there.
create or replace function goods_leaving(rule S_BillPosting, head jsonb, lines jsonb[])
returns table (spid text, place text, batch text, quantity numeric)
language sql stable as $$
    select l ->> 'spid', coalesce(nullif(l ->> 'hw', ''), nullif(l ->> 'dchw', ''), head ->> 'dchw', head ->> 'hw', ''), coalesce(l ->> 'guidpici', ''),
           sum(leaving(rule, l))
    from unnest(lines) l
    where rule.djbs <> 'CPD' and (stock_use(rule.djbs) is not null or rule.movement not in ('none', 'price', 'cost', 'points'))
    group by 1, 2, 3
    having sum(leaving(rule, l)) > 0
    order by 1, 2, 3;
$$;
