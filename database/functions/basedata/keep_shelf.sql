-- The shelf in an article's record is one of those that 架位号对应商品设定 gives it: another one is changed there too, and
-- keep_shelves does the same the other way round.
create or replace function keep_shelf() returns trigger
language plpgsql as $$
begin
    insert into jwh_vs_spid (jwhID, spid)
    select j.jwhID, new.spid from Base_Info_jwh j
    where j.jwhName = new.jwh and j.beactive = '是'
      and not exists (select from jwh_vs_spid v where (v.jwhID, v.spid) = (j.jwhID, new.spid))
    order by j.jwhCode limit 1;
    delete from jwh_vs_spid v using Base_Info_jwh j
    where tg_op = 'UPDATE' and v.spid = new.spid and j.jwhID = v.jwhID and j.jwhName = old.jwh and j.jwhName <> new.jwh;
    return null;
end $$;

create or replace trigger keep_shelf after insert or update of jwh on spkfk for each row execute function keep_shelf();
