-- What lists read of a table, and paper with them: no passwords, no pictures.
create or replace function listed_columns(tab text) returns text
language sql stable as $$
    select string_agg(quote_ident(attname), ',' order by attnum) from pg_attribute
    where attrelid = to_regclass(lower(tab)) and attnum > 0 and not attisdropped
      and atttypid <> to_regtype('bytea') and attname not in ('pass', 'mima')
$$;
