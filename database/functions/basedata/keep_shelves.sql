-- An article that gets its first shelf, or loses the one in its record, has another one there.
create or replace function keep_shelves() returns trigger
language plpgsql as $$
declare
    shelf constant jwh_vs_spid := case tg_op when 'DELETE' then old else new end;
begin
    update spkfk g
    set jwh = coalesce((select o.jwhName from jwh_vs_spid v join Base_Info_jwh o using (jwhID) where v.spid = g.spid
                        order by o.jwhCode limit 1), '')
    where g.spid = shelf.spid
      and g.jwh = case tg_op when 'DELETE' then (select j.jwhName from Base_Info_jwh j where j.jwhID = shelf.jwhID)
                       else '' end;
    return null;
end $$;

create or replace trigger keep_shelves after insert
  or delete on jwh_vs_spid for each row execute function keep_shelves();
