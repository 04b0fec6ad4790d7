-- Brings an amount that the ledger books at one place to all where it belongs. Answers what this changes in the
-- cost of goods gone: a place that is empty by now keeps no value.
create or replace function share_value(goods text, hw text, places jsonb, about jsonb) returns numeric
language plpgsql as $$
declare
    place record;
    cost numeric := 0;
begin
    for place in select p.* from jsonb_to_recordset(places) p(spid text, hw text, je numeric)
                 where (p.spid, p.hw) <> (goods, share_value.hw) loop
        cost := cost + shift_value(goods, hw, '', place.spid, place.hw, '', place.je, about);
    end loop;
    return cost;
end $$;
