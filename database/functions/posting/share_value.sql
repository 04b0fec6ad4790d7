-- Spreads an amount that the ledger books at one place of a delivery over all that is left of it, by quantity. Answers
-- what this changes in the cost of goods gone: a place that is empty by now keeps no value.
create or replace function share_value(goods text, delivery text, hw text, GuidPiCi text, amount numeric,
                                       about jsonb) returns numeric
language plpgsql as $$
declare
    here constant numeric := (select sum(l.packs) from left_of_delivery(goods, delivery) l);
    place record;
    cost numeric := 0;
begin
    for place in select l.spid, l.hw, min(l.GuidPiCi) as batch, sum(l.packs) as packs
    from left_of_delivery(goods, delivery) l
                 where (l.spid, l.hw) <> (goods, share_value.hw) and l.packs > 0 group by l.spid, l.hw
                 order by l.hw, l.spid loop
        cost := cost + shift_value(goods, hw, GuidPiCi, place.spid, place.hw, place.batch,
                                   round(amount * place.packs / here, 2), about);
    end loop;
    return cost;
end $$;
