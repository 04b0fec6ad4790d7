-- People choose these by their names, and windows find them by those: a second one would take what belongs to the first.
-- Each branch has places of its own. What a newer program brings may have the name of something that the shop has made.
create or replace function refuse_second_name() returns trigger
language plpgsql as $$
declare
    name constant text := to_jsonb(new) ->> tg_argv[0];
    branch constant text := case tg_table_name when 'huoweizl' then to_jsonb(new) ->> 'fdbs' end;
    is_second boolean;
begin
    if to_regnamespace('fresh') is not null then
        return null;
    end if;
    perform pg_advisory_xact_lock(hashtext(tg_table_name || name)); -- two who type it at once
    execute format('select count(*) > 1 from %I t where beactive = ''是'' and %I = $1
                    and ($2 is null or to_jsonb(t) ->> ''fdbs'' = $2)', tg_table_name, tg_argv[0])
    into is_second using name, branch;
    if is_second then
        perform refuse(3, format('已经有“%s”了，请换一个名称', name));
    end if;
    return null;
end $$;

do $$
declare
    known record;
begin
    for known in values ('zhbuzl', 'jsfsmch'), ('huoweizl', 'huowname'), ('base_info_jwh', 'jwhname'), ('bmdoc', 'bm'),
                        ('info_banzu', 'bzname'), ('s_info_juese', 'jsname'), ('base_info_yishi', 'yshname') loop
        execute format('create or replace trigger refuse_second_name after insert on %I for each row
                        when (new.beactive = ''是'' and new.%I <> '''') execute function refuse_second_name(%2$L)',
                       known.column1, known.column2);
        execute format('create or replace trigger refuse_second_rename after update of %2$I, beactive on %1$I for each row
                        when (new.beactive = ''是'' and new.%2$I <> ''''
                              and (new.%2$I, new.beactive) is distinct from (old.%2$I, old.beactive))
                            execute function refuse_second_name(%2$L)', known.column1, known.column2);
    end loop;
end $$;
