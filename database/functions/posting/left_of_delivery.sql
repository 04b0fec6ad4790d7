-- What is still here of the goods that came in as one batch, wherever it lies by now, in packs: units of opened packs
-- count as their part of one. Empty batches are in it, too: their goods may come back.
create or replace function left_of_delivery(goods text, delivery text)
returns table (spid text, hw text, GuidPiCi text, packs numeric, units numeric)
language sql stable as $$
    select b.spid, b.hw, b.GuidPiCi, greatest(b.shl, 0) / u.units, u.units
    from Store_pihao_pici b
    left join chlspdymx c on (c.zhhsp_spid, c.chlsp_spid) = (goods, b.spid) and c.chlxs > 1
    cross join lateral (select case when b.spid = goods then 1 else c.chlxs end as units) u
    where b.pici_from = delivery and u.units > 0;
$$;
