-- Copies the rows whose key has this value from one table to another, column by column of the same name.
-- changes gives columns of the copy another value; its names are in small letters.
create or replace function copy_rows(source text, target text, key text, value text,
                                     changes jsonb default '{}') returns void
language plpgsql as $$
declare
    names text;
    contents text;
begin
    select string_agg(format('%I', t.attname), ', ' order by t.attnum),
           string_agg(case when copy_rows.changes ? t.attname::text
                           then format('cast(%L as %s)', copy_rows.changes ->> t.attname,
                                       format_type(t.atttypid, t.atttypmod))
                           else format('%I', t.attname) end, ', ' order by t.attnum)
    into names, contents
    from pg_attribute t
    where t.attrelid = cast(copy_rows.target as regclass) and t.attnum > 0 and not t.attisdropped and t.attidentity = ''
      and (copy_rows.changes ? t.attname::text
           or exists (select from pg_attribute s where s.attrelid = cast(copy_rows.source as regclass)
                      and s.attname = t.attname and s.attnum > 0 and not s.attisdropped));
    execute format('insert into %s (%s) select %s from %s where %I = $1',
                   cast(target as regclass), names, contents, cast(source as regclass), lower(key)) using value;
end $$;
