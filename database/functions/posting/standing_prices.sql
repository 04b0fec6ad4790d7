-- What stands for the goods of a posted purchase or sale that are not on their way back: its price, or those agreed
-- since, each with its quantity. What went back was the cheapest that had cost as much. except_by names a saved return
-- that is being changed.
create or replace function standing_prices(djbh text, dj_sn integer,
                                           except_by text default '') returns table (price numeric, quantity numeric)
language plpgsql stable as $$
declare
    traded ywmxk;
    prices numeric[];
    quantities numeric[];
    returned record;
    part numeric;
begin
    select * into traded from ywmxk l where (l.djbh, l.dj_sn) = (standing_prices.djbh, standing_prices.dj_sn);
    select array_agg(p.price order by p.price), array_agg(p.quantity order by p.price) into prices, quantities
    from agreed_prices(djbh, dj_sn) p where p.quantity > 0;
    for returned in
        select round(l.hshj, 6) as hshj, sum(l.shl) as shl
        from (select j.djbh, j.hshj, j.shl - j.zuofshl as shl from jxdjmx j
              where (j.xgdjbh, j.xgRowGuid) = (traded.djbh, traded.RowGuid)
              union all
              select y.djbh, y.hshj, -y.shl from ywmxk y where (y.xgdjbh, y.xgRowGuid) = (traded.djbh, traded.RowGuid)
                and (rule_of(y.djbh)).movement is distinct from 'price') l
        where l.djbh <> except_by group by 1 order by 1 desc loop
        for i in 1 .. coalesce(cardinality(prices), 0) loop
            continue when prices[i] < returned.hshj;
            part := least(returned.shl, quantities[i]);
            quantities[i] := quantities[i] - part;
            returned.shl := returned.shl - part;
        end loop;
    end loop;
    return query select p.price, p.quantity from unnest(prices, quantities) p(price, quantity) where p.quantity > 0
    order by p.price desc;
end $$;
