-- Where a goods is kept when nobody says: its usual location, else the first one of the branch.
create or replace function usual_place(spid text) returns text
language sql stable as $$
    select h.hw from places h left join spkfk g on g.spid = usual_place.spid
    where h.here and not h.rejects
    order by h.huowname = g.public_hwmch desc nulls last, h.hwlx = '拆零区', h.hwbh, h.hw limit 1;
$$;
