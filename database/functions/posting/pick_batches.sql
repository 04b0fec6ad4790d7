-- Which batches give a quantity: the one asked for, else what expires first. use says for what: till (what customers
-- take from the shelf first), sale, back (to a supplier, whose own batches go first, and nobody else's), stock (moves,
-- losses) or count. Always answers the whole
-- quantity; what is missing where no batch was asked for falls on the last one. A negative quantity comes back: into
-- the newest batch of that pihao. An empty batch in the answer is one still to be made. given says how much of each batch
-- has been given to others already, who take it out at the same time.
create or replace function pick_batches(use text, spid text, hw text, shl numeric, GuidPiCi text default '',
                                        pihao text default '', dwbh text default '', given jsonb default '{}')
returns table (batch text, place text, quantity numeric, missing numeric)
language plpgsql as $$
declare
    lot record;
    open numeric := pick_batches.shl;
begin
    missing := 0;
    if coalesce(pick_batches.GuidPiCi, '') <> '' then
        batch := pick_batches.GuidPiCi;
        place := pick_batches.hw;
        quantity := open;
        return next;
        return;
    end if;
    if open > 0 then
        for lot in select b.GuidPiCi, b.hw, l.shl from usable_batches(use, spid, hw, pihao) b
                   cross join lateral (select b.shl - line_number(given, b.GuidPiCi) as shl) l
                   where l.shl > 0 and (use <> 'back' or dwbh = '' or b.pici_dwID in ('', 'DWI00010000', dwbh))
                   order by use = 'back' and b.pici_dwID = dwbh desc, use = 'till' and not b.displays,
                            nullif(expiry_day(b.sxrq), ''), b.rq, b.GuidPiCi loop
            if batch is not null then
                return next;
            end if;
            batch := lot.GuidPiCi;
            place := lot.hw;
            quantity := least(open, lot.shl);
            open := open - quantity;
            exit when open = 0;
        end loop;
    end if;
    if batch is null and (open > 0 or pihao <> '' or use = 'count') then
        select b.GuidPiCi, b.hw into batch, place from usable_batches(use, spid, hw, pihao) b
        order by b.rq desc, b.GuidPiCi desc limit 1;
    end if;
    batch := coalesce(batch, '');
    place := coalesce(nullif(place, ''), nullif(hw, ''), usual_place(spid));
    quantity := coalesce(quantity, 0) + open;
    missing := greatest(open, 0);
    return next;
end $$;
