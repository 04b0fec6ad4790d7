-- No table keeps a number that is none: whatever is added to it would be none, either. Last, when all tables are there.
do $$
declare
    numbers record;
begin
    for numbers in
        select c.oid::regclass as tab, string_agg(quote_ident(a.attname), ', ' order by a.attnum) as cols
        from pg_class c
        join pg_attribute a on a.attrelid = c.oid and a.attnum > 0 and not a.attisdropped
        join pg_type t on t.oid = a.atttypid and 'numeric'::regtype in (t.oid, t.typbasetype)
        where c.relkind = 'r' and c.relnamespace = current_schema()::regnamespace group by c.oid loop
        execute format('alter table %1$s add constraint numbers
                        check (greatest(%2$s) < ''Infinity'' and least(%2$s) > ''-Infinity''
                               or refuse_value(''填写的内容不是数字'', greatest(%2$s))) not valid',
                       numbers.tab, numbers.cols);
    end loop;
end $$;
