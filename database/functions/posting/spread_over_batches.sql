-- Gives every line of an open document that takes from stock, or brings something back, its batch. A line that needs
-- several batches becomes several lines: amounts are shared by quantity, the last one takes the rest, and all lines are
-- numbered anew.
create or replace function spread_over_batches(lines tmp_dj_line[], rule S_BillPosting,
                                               head jsonb) returns tmp_dj_line[]
language plpgsql as $$
declare
    line tmp_dj_line;
    part tmp_dj_line;
    shared tmp_dj_line[];
    lot record;
    spread tmp_dj_line[] := array[]::tmp_dj_line[];
    quantity numeric;
    open numeric;
    given jsonb := given_out(rule, lines);
begin
    foreach line in array lines loop
        quantity := leaving(rule, line);
        if rule.movement in ('receipt', 'arrive') and quantity < 0 then -- a batch of its own
            spread := spread || line;
            continue;
        elsif coalesce(line.GuidPiCi, '') <> '' or quantity = 0
           or exists (select from spkfk g where g.spid = line.spid and g.jingd = '联营') then
            spread := spread || of_batch(line, line.GuidPiCi);
            continue;
        end if;
        open := quantity;
        for lot in select * from pick_batches(rule.takes, line.spid, coalesce(nullif(line.hw, ''), head ->> 'dchw'),
                                              quantity, '', coalesce(line.pihao, ''), head ->> 'dwbh', given) loop
            part := line;
            if lot.quantity <> quantity then
                shared := share_line(line, lot.quantity / open);
                part := shared[1];
                line := shared[2];
                open := open - lot.quantity;
            end if;
            given := given || jsonb_build_object(lot.batch, line_number(given, lot.batch) + lot.quantity);
            if lot.batch <> '' then
                part := of_batch(part, lot.batch);
                part.hw := lot.place;
            end if;
            spread := spread || part;
        end loop;
    end loop;
    if cardinality(spread) > cardinality(lines) then
        spread := renumbered(spread);
    end if;
    return spread;
end $$;
