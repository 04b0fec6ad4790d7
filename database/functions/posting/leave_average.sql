-- What goes back goes for its own price, not for the average that places have made of it. Called before that, this
-- leaves the difference with the goods that it was mixed with, here and wherever it was carried from. It would else be
-- booked as sold, or falsify what others cost.
create or replace function leave_average(line tmp_dj_line, hw text, GuidPiCi text, quantity numeric,
                                         amount numeric) returns void
language plpgsql as $$
declare
    came constant splsk := came_in(line);
    singly constant boolean := costed_singly((select g.chbjs from spkfk g where g.spid = line.spid));
    place hwsp;
    here record;
    before record;
    since text;
    passed text[] := array[hw, came.hw];
begin
    select * into place from hwsp p where (p.hw, p.spid) = (leave_average.hw, line.spid);
    if coalesce(place.hwshl, 0) <= 0 then
        return;
    end if;
    amount := amount * least(place.hwshl / quantity, 1);        -- of what is there
    quantity := least(place.hwshl, quantity);
    select * into here from arrival(GuidPiCi);
    since := case when came.hw = hw then came.plh else here.since end;
    while came.hw <> here.hw and not singly loop
        select * into before from arrival(here.sender);
        if before.hw is null or before.hw = any (passed) then
            before.hw := came.hw;
            before.since := came.plh;
            before.price := entry_price(came);
        end if;
        perform spread_difference(line.spid, GuidPiCi, before.hw, before.since, quantity, hw,
                                  round(quantity * (here.price - before.price), 2));
        passed := passed || before.hw;
        here := before;
    end loop;
    select * into place from hwsp p where (p.hw, p.spid) = (leave_average.hw, line.spid);
    perform spread_difference(line.spid, GuidPiCi, hw, since, quantity, hw,
                              round(place.hwje * quantity / place.hwshl - amount, 2));
end $$;
