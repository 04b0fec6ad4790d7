-- What is known elsewhere by its name is still known there when it gets another one: a team by its cashiers, a shelf by
-- its goods. In an older shop another one may have the same: then it stays with that.
create or replace function carry_name() returns trigger
language plpgsql as $$
declare
    name constant text := to_jsonb(new) ->> tg_argv[0];
    before constant text := to_jsonb(old) ->> tg_argv[0];
    is_anothers boolean;
begin
    execute format('select exists (select from %2$I t where %1$I = $1 and beactive = ''是''
                                   and to_jsonb(t) ->> ''fdbs'' is not distinct from $2)', tg_argv[0], tg_table_name)
    into is_anothers using before, to_jsonb(new) ->> 'fdbs';
    if not is_anothers then
        execute format('update %I set %I = $1 where %2$I = $2', tg_argv[1], tg_argv[2]) using name, before;
    end if;
    return null;
end $$;

do $$
declare
    known record;
begin
    for known in
        select n.thing, n.col, n.tab, n.tab_col from needed_by n
        where n.col in ('bzname', 'bm', 'huowname', 'jwhname', 'wjy', 'zhyname')
        union all values ('bmdoc', 'bm', 'dat_zhiyuan_pay', 'suoshubumen'),
                         ('mchk', 'dwmch', 'smartquotegoodssumlist', 'dwmch'),
                         ('chain_info_fendian', 'fdmch', 'mchk', 'dwmch')
    loop
        execute format('create or replace trigger %I after update of %I on %I for each row
                        when (old.%2$I <> '''' and new.%2$I <> old.%2$I and new.beactive = ''是'')
                            execute function carry_name(%2$L, %4$L, %5$L)',
                       'carry_name_' || known.tab, known.col, known.thing, known.tab, known.tab_col);
    end loop;
end $$;
