-- What is known elsewhere by its name is still known there when it gets another one: a team by its cashiers, a shelf by
-- its goods. Two with one name would be one there, also after the slip was corrected. Only a price officer may have
-- several bands.
create or replace function carry_name() returns trigger
language plpgsql as $$
declare
    name constant text := to_jsonb(new) ->> tg_argv[0];
    before constant text := to_jsonb(old) ->> tg_argv[0];
    with_name integer;
    with_before integer;
begin
    execute format('select count(*) filter (where %1$I = $1), count(*) filter (where %1$I = $2) from %2$I t
                    where beactive = ''是'' and to_jsonb(t) ->> ''fdbs'' is not distinct from $3', tg_argv[0],
                        tg_table_name)
    into with_name, with_before using name, before, to_jsonb(new) ->> 'fdbs';
    if with_name > 1 and tg_table_name <> 'base_info_wjy' then
        perform refuse(3, format('已经有“%s”了，请换一个名称', name));
    elsif with_before = 0 then
        execute format('update %I set %I = $1 where %2$I = $2', tg_argv[1], tg_argv[2]) using name, before;
    end if;
    return null;
end $$;

do $$
declare
    known record;
begin
    for known in values
        ('info_banzu', 'bzname', 's_info_zhiyuan', 'custom_bzname'), ('bmdoc', 'bm', 's_info_zhiyuan', 'suoshubumen'),
        ('bmdoc', 'bm', 'dat_zhiyuan_pay', 'suoshubumen'), ('huoweizl', 'huowname', 'spkfk', 'public_hwmch'),
        ('base_info_jwh', 'jwhname', 'spkfk', 'jwh'), ('base_info_wjy', 'wjy', 'spkfk', 'wjy') loop
        execute format('create or replace trigger %I after update of %I on %I for each row
                        when (old.%2$I <> '''' and new.%2$I <> old.%2$I and new.beactive = ''是'')
                            execute function carry_name(%2$L, %4$L, %5$L)',
                       'carry_name_' || known.column3, known.column2, known.column1, known.column3, known.column4);
    end loop;
end $$;
