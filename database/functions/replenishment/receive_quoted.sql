-- Goods on the list that come in are no longer on their way, nor do those have to be ordered that came without an order.
-- What a reversal takes out again is on its way with its order; without one it has to be ordered again.
create or replace function receive_quoted(djbh text, spid text, received numeric, ordered text) returns void
language plpgsql as $$
declare
    missing numeric;
begin
    if ordered <> '' then
        perform shift_quoted(spid, received, '2已在途', '3已入库', ordered, ordered);
        perform shift_quoted(spid, -received, '3已入库', '2已在途', ordered, ordered);
    else
        missing := shift_quoted(spid, received, '2已在途', '3已入库', paper => djbh);
        perform shift_quoted(spid, missing, '1未订货', '3已入库', paper => djbh);
        perform shift_quoted(spid, -received, '3已入库', '1未订货', djbh);
    end if;
end $$;

drop function if exists receive_quoted() cascade; -- that knew no reversal
