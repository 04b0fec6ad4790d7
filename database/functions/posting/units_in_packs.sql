-- How many units of a goods split_pack could get out of whole packs.
create or replace function units_in_packs(spid text) returns numeric
language sql stable as $$
    select coalesce(sum(floor(b.shl) * c.chlxs), 0)
    from chlspdymx c join usable_goods u on u.spid = c.chlsp_spid
    cross join lateral usable_batches('till', c.zhhsp_spid) b
    where c.chlsp_spid = units_in_packs.spid and c.chlxs > 1 and b.shl >= 1;
$$;
