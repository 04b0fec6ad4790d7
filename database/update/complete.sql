-- After the schema's scripts: what they leave out in a table that is there already, and the rows of the new program.
do $$
declare
    statement text;
begin
    for statement in
        select format('alter table %I add constraint %I %s', t.relname, new.conname,
                      replace(pg_get_constraintdef(new.oid), 'fresh.', ''))
        from pg_constraint new
        join pg_class t on t.oid = new.conrelid and t.relnamespace = 'fresh'::regnamespace
        where not exists (select from pg_constraint old
                          where old.conrelid = format('public.%I', t.relname)::regclass and old.conname = new.conname)
        order by new.contype = 'f'
    loop
        execute statement;
    end loop;
end $$;
