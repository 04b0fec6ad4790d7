-- The pay master names people as their records do.
create or replace function carry_staff() returns trigger
language plpgsql as $$
begin
    update DAT_ZhiYuan_Pay p
    set ZhyCode = new.ZhyCode, ZhyName = new.ZhyName, zjm = new.zjm, suoshubumen = new.suoshubumen
    where p.ZhyID = new.ZhyID;
    return null;
end $$;

create or replace trigger carry_staff after update on S_Info_ZhiYuan for each row
when (new.beactive = '是' and (new.ZhyCode, new.ZhyName, new.suoshubumen)
                              is distinct from (old.ZhyCode, old.ZhyName, old.suoshubumen))
execute function carry_staff();
