-- What has moved a goods or its loose units since a posted line brought it, that line first: how many left (came,
-- when negative), as what, whether that took something back, and how many of the same delivery went back to the
-- supplier from the same place afterwards.
create or replace function entries_since(source ywmxk, delivery text)
returns table (entry splsk, shl numeric, movement text, takes_back boolean, goes_back numeric)
language plpgsql stable as $$
declare
    batches constant text[] := array(select b.GuidPiCi from known_batches b where b.pici_from = delivery);
    came constant text := (select k.plh from splsk k
                           where (k.djbh, k.dj_sn, k.spid) = (source.djbh, source.dj_sn, source.spid));
begin
    return query
    select m.k, m.shl, m.movement, m.movement not in ('receipt', 'move') and (m.shl < 0 or m.reverses),
           sum(m.returned) over (partition by (m.k).spid, (m.k).hw)
               - sum(m.returned) over (partition by (m.k).spid, (m.k).hw order by (m.k).plh)
    from (select k, o.shl, o.movement, l.chonghRowGuid <> '' as reverses,
                 case when o.movement = 'receipt' and k.GuidPiCi = any (batches) then o.shl else 0 end as returned
          from splsk k
          left join ywmxk l on (l.djbh, l.dj_sn) = (k.djbh, k.dj_sn)
          cross join lateral (
              select k.chkshl - k.rkshl as shl, case when k.rkshl = 0 then 'issue'
                                                     else coalesce((rule_of(k.djbh)).movement, 'move') end as movement) o
          where k.plh >= came and k.chkshl <> k.rkshl
            and k.spid = any (source.spid || array(select u.chlsp_spid from chlspdymx u
                                               where u.zhhsp_spid = source.spid and u.chlxs > 1))) m
    order by (m.k).plh;
end $$;
