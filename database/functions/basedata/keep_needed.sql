-- What others need isn't deleted, through whichever window: needed_by says who that is and what to do first. What another row
-- has as well, a name say, stays good.
create or replace function keep_needed() returns trigger
language plpgsql as $$
declare
    gone constant jsonb := to_jsonb(old);
    place record;
    is_anothers boolean;
    users bigint;
    names text;
begin
    for place in select n.*, gone ->> n.col as id from needed_by n
                 where n.thing = tg_table_name and gone ->> n.col <> '' order by n.way in ('removed', 'emptied') loop
        execute format('select exists (select from %I t where %I = $1
                                       and coalesce(to_jsonb(t) ->> ''beactive'', ''是'') = ''是'')',
                       tg_table_name, place.col) into is_anothers using place.id;
        if is_anothers then
            continue;
        elsif place.way = 'removed' then
            execute format('delete from %I where %I = $1', place.tab, place.tab_col) using place.id;
        elsif place.way = 'emptied' then
            execute format('update %I set %2$I = '''' where %2$I = $1', place.tab, place.tab_col) using place.id;
        else
            perform pg_advisory_xact_lock(hashtext(tg_table_name || place.id)); -- somebody may just be choosing it
            execute format('select count(*), string_agg(u.name, ''、'' order by u.name) filter (where u.place <= 3)
                            from (select %1$s as name, row_number() over (order by %1$s) as place
                                  from %2$I t where %3$I = $1 and (%4$s) group by 1) u',
                           place.name, place.tab, place.tab_col, place.living) into users, names using place.id;
            if users > 0 then
                perform refuse(6, format('还有 %s %s在用“%s”：%s%s。%s', users, place.who, coalesce(gone ->> 'flname',
                    gone ->> (select lower(t.namefld) from tblist t where lower(t.tbname) = tg_table_name)),
                    names, case when users > 3 then ' 等' else '' end, place.way));
            end if;
        end if;
    end loop;
    return null;
end $$;

-- Nor is what has been deleted meanwhile chosen by its name, in a dialog that was open before. Arguments of the
-- trigger: where that name stands, its table and column, and the column here.
create or replace function refuse_deleted() returns trigger
language plpgsql as $$
declare
    name constant text := to_jsonb(new) ->> tg_argv[2];
    is_gone boolean;
begin
    perform pg_advisory_xact_lock(hashtext(tg_argv[0] || name));
    execute format('select bool_or(beactive = ''清'') and not bool_or(beactive = ''是'') from %I
                    where %I in ($1, $1 || ''(删)'')', tg_argv[0], tg_argv[1]) into is_gone using name;
    if is_gone then
        perform refuse(6, format('“%s”已被删除，请重新选择', name));
    end if;
    return null;
end $$;

do $$
declare
    needed text;
    chosen record;
begin
    for chosen in select n.* from needed_by n where n.col in ('bzname', 'bm', 'wjy', 'zhyname') loop
        execute format('create or replace trigger %I after insert on %I for each row when (new.%I <> '''')
                        execute function refuse_deleted(%L, %L, %3$L)',
                       'refuse_deleted_' || chosen.thing, chosen.tab, chosen.tab_col, chosen.thing, chosen.col);
        execute format('create or replace trigger %I after update of %3$I on %2$I for each row
                        when (new.%3$I <> '''' and new.%3$I is distinct from old.%3$I)
                            execute function refuse_deleted(%4$L, %5$L, %3$L)',
                       'choose_another_' || chosen.thing, chosen.tab, chosen.tab_col, chosen.thing, chosen.col);
    end loop;
    for needed in select distinct n.thing from needed_by n loop
        execute format('create or replace trigger keep_needed after delete on %I for each row
                        execute function keep_needed()', needed);
        if exists (select from pg_attribute a where a.attrelid = to_regclass(needed) and a.attname = 'beactive') then
            execute format('create or replace trigger keep_needed_marked after update of beactive on %I for each row
                            when (new.beactive = ''清'' and old.beactive <> ''清'') execute function keep_needed()', needed);
        end if;
    end loop;
end $$;
