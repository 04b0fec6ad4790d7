-- The packs that a bill needs opened for its loose goods, and how many there are besides those that it sells itself.
-- Where several hold the same units, each gives what it has, and what all of them lack falls on the last one.
create or replace function packs_to_open(lshh text) returns table (zhhsp_spid text, chlsp_spid text, wanted numeric,
                                                                   closed numeric)
language sql stable as $$
    with sold as (select t.spid, sum(t.shl) as shl from tmp_pos_mxls t where t.lshh = packs_to_open.lshh
                  group by t.spid),
    packs as (
        select c.zhhsp_spid, c.chlsp_spid, c.chlxs, k.closed, l.shl - s.shl as units,
               sum(k.closed * c.chlxs) over turn - k.closed * c.chlxs as before,
               lead(c.zhhsp_spid) over turn is null as isLast
        from sold l
        join chlspdymx c on c.chlsp_spid = l.spid and c.chlxs > 1
        cross join lateral (select coalesce((select sum(b.shl) from usable_batches('till', l.spid) b), 0)
                            - waiting_anywhere(l.spid) as shl) s
        cross join lateral (
            select greatest((select coalesce(sum(floor(b.shl)), 0) from usable_batches('till', c.zhhsp_spid) b
                             where b.shl >= 1)
                            - coalesce((select p.shl from sold p where p.spid = c.zhhsp_spid), 0), 0) as closed) k
        where l.shl > s.shl
        window turn as (partition by c.chlsp_spid order by k.closed * c.chlxs, c.zhhsp_spid))
    select p.zhhsp_spid, p.chlsp_spid, w.wanted, p.closed
    from packs p
    cross join lateral (select case when p.isLast then ceil((p.units - p.before) / p.chlxs)
                                    else least(ceil((p.units - p.before) / p.chlxs), p.closed) end as wanted) w
    where w.wanted > 0 order by p.chlsp_spid collate "C", p.zhhsp_spid collate "C";
$$;
