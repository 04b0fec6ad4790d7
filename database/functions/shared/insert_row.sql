-- Stores a row by the names of its columns, in small letters. A column that isn't named, or empty where a text can't be
-- kept, has its default.
create or replace function insert_row(target text, contents jsonb) returns void
language plpgsql as $$
declare
    names text;
    known jsonb;
begin
    select string_agg(quote_ident(a.attname), ', '), jsonb_object_agg(a.attname, contents -> a.attname::text) into names, known
    from pg_attribute a join pg_type t on t.oid = a.atttypid
    where a.attrelid = cast(target as regclass) and a.attnum > 0 and not a.attisdropped
      and contents ? a.attname::text and (t.typcategory = 'S' or contents ->> a.attname::text <> '');
    execute format('insert into %1$s (%2$s) select %2$s from jsonb_populate_record(null::%1$s, $1)', cast(target as regclass), names) using known;
end $$;
