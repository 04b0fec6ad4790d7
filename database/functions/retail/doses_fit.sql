-- Whether so many pieces make equal doses: whole ones, or of herbs, which are weighed, hundredths.
create or replace function doses_fit(gsp_yshshx text, shl numeric, copys numeric) returns boolean
language sql immutable as $$
    select mod(shl * case when gsp_yshshx = '中药' then 100 else 1 end, copys) = 0;
$$;
