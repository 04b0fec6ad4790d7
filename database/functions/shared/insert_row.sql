-- Stores a row by the names of its columns, in small letters. A column that isn't named, or empty where a text can't be
-- kept, has its default. replaces: a row with the same key takes these values over.
create or replace function insert_row(target text, contents jsonb, replaces boolean default false) returns void
language plpgsql as $$
declare
    names text;
    known jsonb;
    changes text;
begin
    select string_agg(quote_ident(a.attname), ', '), jsonb_object_agg(a.attname, contents -> a.attname::text),
           string_agg(format('%I = excluded.%1$I', a.attname), ', ') into names, known, changes
    from pg_attribute a join pg_type t on t.oid = a.atttypid
    where a.attrelid = cast(target as regclass) and a.attnum > 0 and not a.attisdropped
      and contents ? a.attname::text and (t.typcategory = 'S' or contents ->> a.attname::text <> '');
    execute format('insert into %1$s (%2$s) select %2$s from jsonb_populate_record(null::%1$s, $1)',
                   cast(target as regclass), names)
            || case when replaces then (select format(' on conflict on constraint %I do update set %s', c.conname,
                                                      changes)
                                        from pg_constraint c where c.conrelid = cast(target as regclass)
                                          and c.contype = 'p') else '' end using known;
end $$;
