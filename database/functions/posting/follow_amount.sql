-- Where an amount is by now that a posted delivery should have cost more: as if it had been paid at once, it went with
-- the goods from average to average and out with those that were sold. What went back to the supplier had none of it.
-- Answers the parts by place, and notes the others at the entries of the ledger that took them out, for goods that
-- come back.
create or replace function follow_amount(source ywmxk, delivery text, amount numeric) returns jsonb
language plpgsql as $$
declare
    places text[] := array[]::text[];
    parts numeric[] := array[]::numeric[];      -- what of the amount is at each
    entries text[] := array[]::text[];
    quantities numeric[] := array[]::numeric[];
    gone numeric[] := array[]::numeric[];       -- what went out with each
    carrier text := '';
    carried numeric;
    left_over numeric := 0;
    entry record;
    i integer;
    taken_back integer;
    had numeric;
    part numeric;
begin
    for entry in select * from entries_since(source, delivery) loop
        had := entry.stays + entry.shl - entry.goes_back;
        i := array_position(places, entry.place);
        if i is null then
            i := cardinality(places) + 1;
            places[i] := entry.place;
            parts[i] := 0;
        end if;
        if entry.djbh = source.djbh and entry.GuidPiCi = delivery then       -- some was sold before it came
            part := -amount * greatest(entry.stays, 0) / greatest(entry.stays, -entry.shl);
        elsif entry.shl < 0 and entry.djbh = carrier then
            part := -carried;
        elsif entry.before is not null then
            taken_back := array_position(entries, entry.before);
            part := coalesce(gone[taken_back] * entry.shl / quantities[taken_back], 0);
        elsif entry.movement = 'receipt' or had <= 0 then
            part := 0;
        else
            part := round(parts[i] * least(entry.shl / had, 1), 9);     -- digits add up
        end if;
        parts[i] := parts[i] - part;
        if entry.movement = 'move' then
            carrier := case when entry.shl > 0 then entry.djbh else '' end;
            carried := part;
        elsif part <> 0 and entry.movement <> 'receipt' then
            entries := entries || entry.plh;
            quantities := quantities || entry.shl;
            gone := gone || part;
        end if;
        if entry.stays <= 0 and parts[i] <> 0 then      -- the last went back to the supplier
            left_over := left_over + parts[i];
            parts[i] := 0;
        end if;
    end loop;
    insert into later_costs as l select g.plh, g.je from unnest(entries, gone) g(plh, je) where round(g.je, 5) <> 0
    on conflict on constraint later_costs_pkey do update set je = l.je + excluded.je;
    return fit_parts(source.spid, places, parts, left_over);
end $$;
