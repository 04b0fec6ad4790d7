-- Refuses a value that a setting can't have, whoever stores it. One left empty counts as not set.
create or replace function check_setting(section text, name text, value text) returns void
language plpgsql stable as $$
declare
    says text := (select r.says from setting_rule r
                  where (r.section, r.name) = (check_setting.section, check_setting.name) and r.fits <> ''
                    and trim(value) <> '' and trim(value) !~ ('^(' || r.fits || ')$') limit 1);
begin
    if says is not null then
        perform refuse(1, format('%s不能是 %s，请重新填写（%s）', name, value, says));
    end if;
end $$;

create or replace function keep_settings() returns trigger
language plpgsql as $$
declare
    typed text[] := array(select to_jsonb(new) ->> lower(col) from unnest(tg_argv) with ordinality as c(col, place)
                          order by place);
begin
    perform check_setting(typed[1], typed[2], typed[3]);
    return new;
end $$;

create or replace trigger keep_settings before insert or update of shurz on gsetup
    for each row execute function keep_settings('shezdm', 'shezmc', 'shurz');
create or replace trigger keep_settings before insert or update of ChildItemInputValue on S_ConfigList
    for each row execute function keep_settings('RootItemName', 'ChildItemName', 'ChildItemInputValue');
