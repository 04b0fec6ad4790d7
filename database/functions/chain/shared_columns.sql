-- The columns of a table that the head office shares with its branches. Balances, stock limits and places stay each
-- shop's own.
create or replace function shared_columns(tab regclass) returns text[]
language sql stable as $$
    select array_agg(a.attname::text order by a.attnum) from pg_attribute a
    where a.attrelid = tab and a.attnum > 0 and not a.attisdropped
      and a.attname
      <> all ('{public_hwmch, jwh, kcsx, kcxx, ghxde, xsxde, cgyfkye, xsyfkye, yshye, yfye, yshjzh, yfjzh,
                isno_bendian}'::text[]);
$$;
