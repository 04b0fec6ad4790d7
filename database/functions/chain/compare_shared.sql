-- Goods and partners of a head office whose backup was read back: what a branch still has of them comes back, and where
-- the two differ, the branch is told anew.
create or replace function compare_shared(server text) returns void
language plpgsql as $$
declare
    part record;
begin
    for part in select t.tab, t.key, string_agg(quote_ident(a.attname), ', ') as cols,
                       string_agg(format('%I %s', a.attname, format_type(a.atttypid, a.atttypmod)), ', ') as types
                from (values ('spkfk', 'spid'), ('mchk', 'dwbh')) t(tab, key)
                join pg_attribute a on a.attrelid = cast(t.tab as regclass) and a.attname = any (shared_columns(t.tab))
                group by 1, 2 loop
        execute format('insert into %1$I (%2$s) select * from dblink(%3$L, %4$L) r (%5$s)
                        where %6$I not in (select %6$I from %1$I) on conflict do nothing',
                       part.tab, part.cols, server, format('select %s from %I where %I ~ ''^...\d+$''', part.cols,
                                                           part.tab, part.key), part.types, part.key);
        execute format('update %1$I t set %2$I = t.%2$I from dblink(%3$L, %4$L) r (id text, said text)
                        where r.id = t.%2$I and r.said <> md5(row(%5$s)::text)',
                       part.tab, part.key, server, format('select %I, md5(row(%s)::text) from %I', part.key, part.cols,
                                                          part.tab),
                       regexp_replace(part.cols, '(\w+)', 't.\1', 'g'));
        execute format('select go_on_behind(array[max(%1$I)]) from %2$I where %1$I ~ ''^...\d{8}$''', part.key,
                       part.tab);
    end loop;
end $$;
