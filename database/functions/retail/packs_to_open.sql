-- The packs that a bill needs opened for its loose goods, and how many there are besides those that it sells itself.
create or replace function packs_to_open(lshh text) returns table (zhhsp_spid text, chlsp_spid text, wanted numeric,
                                                                   closed numeric)
language sql stable as $$
    with sold as (select t.spid, sum(t.shl) as shl from tmp_pos_mxls t where t.lshh = packs_to_open.lshh
                  group by t.spid)
    select c.zhhsp_spid, c.chlsp_spid, ceil((l.shl - s.shl) / c.chlxs),
           greatest((select coalesce(sum(floor(b.shl)), 0) from usable_batches('till', c.zhhsp_spid) b where b.shl >= 1)
                    - coalesce((select p.shl from sold p where p.spid = c.zhhsp_spid), 0), 0)
    from sold l
    join chlspdymx c on c.chlsp_spid = l.spid and c.chlxs > 1
    cross join lateral (select coalesce((select sum(b.shl) from usable_batches('till', l.spid) b), 0)
                        - waiting_anywhere(l.spid) as shl) s
    where l.shl > s.shl order by c.chlsp_spid collate "C";
$$;
