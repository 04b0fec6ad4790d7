-- Where a goods is kept when nobody says: its usual location, else the first one of the branch.
create or replace function usual_place(spid text) returns text
language sql stable as $$
    select h.hw from usable_places h left join spkfk g on g.spid = usual_place.spid
    where coalesce(h.fdbs, '') in ('', own_branch()) and h.hw <> 'HWI00001001'
    order by h.huowname = g.public_hwmch desc nulls last, h.hw = 'HWI00001000', h.hwbh, h.hw limit 1;
$$;
