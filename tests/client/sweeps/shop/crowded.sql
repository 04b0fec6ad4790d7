-- The shop after a busy year: each document and list has many lines.

-- Copies the last rows of a table: with numbers of their own, and each for other goods.
create function multiply_rows(part regclass, copies int) returns void
language plpgsql as $$
declare
    own text; -- what tells a copy from the others: in each unique index a number, or else the last text
begin
    select string_agg(distinct format('%L, ', k.attname) || case
                          when pg_get_serial_sequence(cast(part as text), k.attname) <> ''
                          then format('nextval(%L)', pg_get_serial_sequence(cast(part as text), k.attname))
                          when k.atttypid in (20, 23) then format('(select max(%I) from %s) + row_number() over ()', k.attname, part)
                          else format('b.%I || ''~'' || n', k.attname) end, ', ')
    into own
    from pg_index i
    cross join lateral (select a.attname, a.atttypid from pg_attribute a
                        where a.attrelid = part and a.attnum = any(i.indkey)
                        order by a.atttypid not in (20, 23), array_position(cast(i.indkey as int[]), cast(a.attnum as int)) desc
                        limit 1) k
    where i.indrelid = part and i.indisunique;
    execute format(
        'insert into %1$s
         select (jsonb_populate_record(cast(null as %1$s), to_jsonb(b) || to_jsonb(g) || jsonb_build_object(%2$s))).*
         from (select * from %1$s order by ctid desc limit 5) b
         cross join generate_series(1, $1) n
         cross join lateral (select spid, spbh, spmch from spkfk order by spid offset n limit 1) g', part, own)
    using copies;
end $$;

-- Neither what stands once for a document, a client or a shop, nor what comes with the program.
set session_replication_role = replica;
select multiply_rows(c.oid, 24) from pg_class c
where c.relkind = 'r' and c.relnamespace = 'public'::regnamespace
  and c.relname !~ '^(installed|s_|tmp_|temp_|dj_gzrec|chain_|errormessage|removed|spkf)'
  and c.relname not in (select tab from installed_rows);

drop function multiply_rows;
