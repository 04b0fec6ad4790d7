-- Prescription drugs are sold on prescription, unless somebody has chosen otherwise for one of them.
create or replace function prescribe_by_class() returns trigger
language plpgsql as $$
begin
    if coalesce(new.isno_pchfxs, '') = ''
       or tg_op = 'UPDATE' and new.chflx is distinct from old.chflx and new.isno_pchfxs = old.isno_pchfxs then
        new.isno_pchfxs := case when new.chflx = '处方药' then '是' else '否' end;
    end if;
    return new;
end $$;

create or replace trigger prescribe_by_class before insert or update of chflx, isno_pchfxs on spkfk
    for each row execute function prescribe_by_class();
