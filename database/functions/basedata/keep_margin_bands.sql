-- A goods has one price officer: the bands of margins don't overlap, and none is empty.
create or replace function keep_margin_bands() returns trigger
language plpgsql as $$
declare
    other Base_Info_wjy;
begin
    if new.from_mll >= new.to_mll then
        perform refuse(1, '毛利率上限必须大于下限，请重新填写');
    end if;
    select * into other from Base_Info_wjy o
    where o.wjyID <> new.wjyID and o.beactive = '是' and o.from_mll < new.to_mll and o.to_mll > new.from_mll
    order by o.from_mll limit 1;
    if found then
        perform refuse(1, format('毛利率 %s%% 到 %s%% 已由物价员“%s”负责，请重新填写', trim_scale(other.from_mll),
                                 trim_scale(other.to_mll), other.wjy));
    end if;
    return new;
end $$;

create or replace trigger keep_margin_bands before insert or update of from_mll, to_mll, beactive on Base_Info_wjy
for each row when (new.beactive = '是') execute function keep_margin_bands();
