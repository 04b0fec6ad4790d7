-- What has moved a goods or its loose units since a posted line brought it, that line first: how many left (came,
-- when negative) and how many stayed at the place, as what, which entry it took back, and how many of the same
-- delivery went back to the supplier from there afterwards.
create or replace function entries_since(source ywmxk, delivery text)
returns table (plh text, djbh text, place text, GuidPiCi text, shl numeric, stays numeric, movement text, before text,
               goes_back numeric)
language plpgsql stable as $$
declare
    batches constant text[] := array(select b.GuidPiCi from known_batches b where b.pici_from = delivery);
    came constant text := (select k.plh from splsk k
                           where (k.djbh, k.dj_sn, k.spid) = (source.djbh, source.dj_sn, source.spid));
begin
    return query
    select m.plh, m.djbh, m.place, m.GuidPiCi, m.shl, m.hwjcsh::numeric, m.movement, m.before,
           sum(m.returned) over (partition by m.place)
               - sum(m.returned) over (partition by m.place order by m.plh)
    from (select k.plh, k.djbh, k.GuidPiCi, k.hwjcsh, o.shl, o.movement, concat_ws(' ', k.spid, k.hw) as place,
                 case when o.movement not in ('receipt', 'move') and (o.shl < 0 or l.chonghRowGuid <> '')
                      then (entry_taken_back(k)).plh end as before,
                 case when o.movement = 'receipt' and k.GuidPiCi = any (batches) then o.shl else 0 end as returned
          from splsk k
          left join ywmxk l on (l.djbh, l.dj_sn) = (k.djbh, k.dj_sn)
          cross join lateral (
              select k.chkshl - k.rkshl as shl, case when k.rkshl = 0 then 'issue'
                                                     else coalesce((rule_of(k.djbh)).movement, 'move') end as movement) o
          where k.plh >= came and k.chkshl <> k.rkshl
            and k.spid = any (source.spid || array(select u.chlsp_spid from chlspdymx u
                                                   where u.zhhsp_spid = source.spid and u.chlxs > 1))) m
    order by m.plh;
end $$;
