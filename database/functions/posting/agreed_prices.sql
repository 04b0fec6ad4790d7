-- What was paid for the goods of a posted line, a return among them: its price, or those agreed since, each with
-- its quantity.
create or replace function agreed_prices(djbh text, dj_sn integer) returns table (price numeric, quantity numeric)
language plpgsql stable as $$
begin
    return query
    select round(p.hshj, 6), sum(p.shl)
    from ywmxk t
    cross join lateral (select t.hshj, t.shl
                        union all
                        select a.hshj, a.shl
                        from ywmxk l cross join lateral (values (l.yhshj, -l.shl), (l.nhshj, l.shl)) a(hshj, shl)
                        where (l.xgdjbh, l.xgRowGuid) = (t.djbh, t.RowGuid) and (rule_of(l.djbh)).movement = 'price') p
    where (t.djbh, t.dj_sn) = (agreed_prices.djbh, agreed_prices.dj_sn)
    group by 1 having sum(p.shl) <> 0;
end $$;
