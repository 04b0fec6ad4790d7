-- The parts of an amount that places of a goods bear, with what is left over of it shared among them by quantity.
-- None gets cheaper by it than the cheapest batch, nor dearer than the dearest: that goes elsewhere, or was sold.
create or replace function fit_parts(goods text, places text[], parts numeric[], left_over numeric) returns jsonb
language plpgsql as $$
declare
    place record;
    part numeric;
    rest numeric := 0;
    fitted jsonb := jsonb_build_array();
begin
    for place in
        select h.spid, h.hw, p.je + left_over * h.hwshl / u.units / sum(h.hwshl / u.units) over () as je,
               least(h.hwshl / u.units * b.lowest - h.hwje, 0) as down,
               greatest(h.hwshl / u.units * b.highest - h.hwje, 0) as up
        from unnest(places, parts) p(place, je)
        join hwsp h on concat_ws(' ', h.spid, h.hw) = p.place and h.hwshl > 0
        left join chlspdymx c on (c.zhhsp_spid, c.chlsp_spid) = (goods, h.spid)
        cross join lateral (select coalesce(c.chlxs, 1) as units) u
        cross join (select min(k.gebjj) as lowest, max(k.gebjj) as highest from known_batches k where k.spid = goods) b
        order by case when p.je < 0 then h.hwje - h.hwshl / u.units * b.lowest
                      else h.hwshl / u.units * b.highest - h.hwje end, h.spid, h.hw loop
        part := round(greatest(least(place.je + rest, place.up), place.down), 2);
        rest := rest + place.je - part;
        if part <> 0 then
            fitted := fitted || jsonb_build_object('spid', place.spid, 'hw', place.hw, 'je', part);
        end if;
    end loop;
    return fitted;
end $$;
