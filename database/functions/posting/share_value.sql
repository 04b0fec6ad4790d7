-- Spreads an amount that the ledger books on the first of some batches over the places of all of them, by quantity.
create or replace function share_value(lots Store_pihao_pici[], amount numeric, about jsonb) returns void
language plpgsql as $$
declare
    here constant numeric := (select sum(l.shl) from unnest(lots) l);
    number text;
    place record;
    part numeric;
begin
    for place in select l.spid, l.hw, min(l.GuidPiCi) as batch, sum(l.shl) as shl from unnest(lots) l where l.hw <> lots[1].hw group by l.spid, l.hw order by l.hw loop
        number := next_number('NEC');
        part := round(amount * place.shl / here, 2);
        perform move_stock(number, 1, place.spid, lots[1].hw, rkje => -part, GuidPiCi => lots[1].GuidPiCi, about => about);
        perform move_stock(number, 2, place.spid, place.hw, rkje => part, GuidPiCi => place.batch, about => about);
    end loop;
end $$;
