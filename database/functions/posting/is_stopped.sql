-- Whether the sale of a goods has been stopped, or of the packs that its loose units come from.
create or replace function is_stopped(spid text) returns boolean
language plpgsql stable as $$
begin
    return exists (select from spkfk g where g.spid = is_stopped.spid and g.shpzt = '停售')
        or exists (select from chlspdymx c join spkfk g on g.spid = c.zhhsp_spid
                   where c.chlsp_spid = is_stopped.spid and g.shpzt = '停售');
end $$;
