-- Whom or which location somebody means by the text of a query box, as patterns of names: a whole name, code or
-- mnemonic, else all that have it in their names.
create or replace function names_meant(typed text, list text) returns text[]
language sql stable as $$
    with known as (select ZhyName as name, ZhyCode as code, zjm from S_Info_ZhiYuan where list = '职员'
                   union all select huowname, hwbh, zjm from huoweizl where list = '货位'),
         wanted as (select lower(btrim(typed, '%')) as text)
    select coalesce((select array_agg(name) from known, wanted where lower(name) = text),
                    (select array_agg(name) from known, wanted where text in (lower(code), lower(zjm))),
                    array[typed]);
$$;
