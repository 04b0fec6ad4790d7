-- Value goes from a place to another one, or to the units of opened packs, without goods. Answers what this changes in
-- the cost of goods gone from the first.
create or replace function shift_value(spid text, hw text, GuidPiCi text, to_spid text, to_hw text, to_GuidPiCi text,
                                       amount numeric, about jsonb) returns numeric
language plpgsql as $$
declare
    number constant text := next_number('NEC');
    entry record;
begin
    select * into entry from move_stock(number, 1, spid, hw, rkje => -amount, GuidPiCi => GuidPiCi, about => about);
    perform move_stock(number, 2, to_spid, to_hw, rkje => amount, GuidPiCi => to_GuidPiCi, about => about);
    return entry.cost;
end $$;
