-- Where a goods is kept when nobody says: its usual location, else the first one of the branch.
create or replace function usual_place(spid text) returns text
language plpgsql stable as $$
begin
    return (select h.hw from places h where h.here and h.aside is null
            order by h.huowname = (select g.public_hwmch from spkfk g where g.spid = usual_place.spid) desc nulls last,
                     h.hwlx = '拆零区', h.hwbh, h.hw limit 1);
end $$;
