-- Where an amount is by now that a posted delivery should have cost more: as if it had been paid at once, it went
-- with the goods from average to average and out with those that were sold. What went back to the supplier had none
-- of it. Answers the parts by place, and notes the others at the entries of the ledger that took them out, for
-- goods that come back.
create or replace function follow_amount(source ywmxk, delivery text, amount numeric) returns jsonb
language plpgsql as $$
declare
    places text[] := array[]::text[];
    parts numeric[] := array[]::numeric[];  -- what of the amount is at each
    entries text[] := array[]::text[];
    gone numeric[] := array[]::numeric[];   -- what went out with each
    carrier text := '';
    carried numeric;
    left_over numeric := 0;
    moved record;
    entry splsk;
    before splsk;
    i integer;
    had numeric;
    part numeric;
begin
    for moved in select * from entries_since(source, delivery) loop
        entry := moved.entry;
        had := entry.hwjcsh + moved.shl - moved.goes_back;
        before := case when moved.takes_back then entry_taken_back(entry) end;
        i := array_position(places, concat_ws(' ', entry.spid, entry.hw));
        if i is null then
            places := places || concat_ws(' ', entry.spid, entry.hw);
            parts := parts || 0.0;
            i := cardinality(places);
        end if;
        if (entry.djbh, entry.dj_sn) = (source.djbh, source.dj_sn) then        -- some was sold before it came
            part := -amount * greatest(entry.hwjcsh, 0) / greatest(entry.hwjcsh, -moved.shl);
        elsif moved.shl < 0 and entry.djbh = carrier then
            part := -carried;
        elsif before.plh is not null then
            part := coalesce(gone[array_position(entries, before.plh)], 0) * moved.shl / (before.chkshl - before.rkshl);
        elsif moved.movement = 'receipt' or had <= 0 then
            part := 0;
        else
            part := parts[i] * least(moved.shl / had, 1);
        end if;
        parts[i] := parts[i] - part;
        if moved.movement = 'move' then
            carrier := case when moved.shl > 0 then entry.djbh else '' end;
            carried := part;
        elsif moved.movement <> 'receipt' then
            entries := entries || entry.plh;
            gone := gone || part;
        end if;
        if entry.hwjcsh <= 0 then       -- the last went back to the supplier
            left_over := left_over + parts[i];
            parts[i] := 0;
        end if;
    end loop;
    insert into later_costs as l select g.plh, g.je from unnest(entries, gone) g(plh, je) where round(g.je, 5) <> 0
    on conflict on constraint later_costs_pkey do update set je = l.je + excluded.je;
    return fit_parts(source.spid, places, parts, left_over);
end $$;
