-- Whether the sale of a goods has been stopped, or of the packs that its loose units come from.
create or replace function is_stopped(spid text) returns boolean
language plpgsql stable as $$
begin
    return exists (select from spkfk g
                   where g.shpzt = '停售'
                     and g.spid = any (is_stopped.spid || array(select c.zhhsp_spid from chlspdymx c
                                                                where c.chlsp_spid = is_stopped.spid)));
end $$;
