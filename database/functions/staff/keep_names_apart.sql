-- Papers and the operation log know people by their names: no user takes that of another one.
create or replace function keep_names_apart() returns trigger
language plpgsql as $$
begin
    if exists (select from S_Info_ZhiYuan z
               where z.ZhyID <> new.ZhyID and z.beactive = '是' and trim(z.LoginName) <> ''
                 and regexp_replace(z.ZhyName, '\s', '', 'g') = regexp_replace(new.ZhyName, '\s', '', 'g')) then
        perform refuse(1, format('已有另一位用户叫“%s”，日志和单据会分不清是谁，请把姓名改得不同', new.ZhyName));
    end if;
    return new;
end $$;

create or replace trigger keep_names_apart before update of ZhyName, LoginName, beactive on S_Info_ZhiYuan
for each row when (new.beactive = '是' and trim(new.LoginName) <> ''
                   and (new.ZhyName, new.LoginName, new.beactive) is distinct from (old.ZhyName, old.LoginName, old.beactive))
execute function keep_names_apart();
