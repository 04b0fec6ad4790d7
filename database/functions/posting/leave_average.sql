-- What goes back goes for its own price, not for the average that places have made of it. Called before that, this
-- leaves the difference with the goods that it was mixed with, and when nothing stays at its place with all others. It
-- would else be booked as sold, or falsify what others cost.
create or replace function leave_average(goods text, hw text, quantity numeric, amount numeric) returns void
language plpgsql as $$
declare
    place hwsp;
    rest numeric;
    part numeric;
    other record;
begin
    perform even_out(goods, goods, hw);
    select * into place from hwsp p
    where (p.hw, p.spid) = (leave_average.hw, goods) and p.hwshl > 0 and p.hwshl <= quantity;
    if not found then       -- others stay there, and bear it
        return;
    end if;
    rest := place.hwje - round(amount * place.hwshl / quantity, 2);
    for other in select a.spid, a.hw, a.packs / sum(a.packs) over (order by a.spid desc, a.hw desc) as share
                 from above_own(goods) a where (a.spid, a.hw) <> (goods, place.hw) order by a.spid, a.hw loop
        part := round(rest * other.share, 2);
        rest := rest - part;
        perform pass_value(goods, hw, other.spid, other.hw, part);
    end loop;
end $$;
