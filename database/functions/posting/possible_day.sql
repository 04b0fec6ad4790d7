-- Whether a date of a batch can be: empty, a month, or a day that there is, in this century.
create or replace function possible_day(text text) returns boolean
language sql immutable as $$
    select case when coalesce(text, '') = '' then true
                when text !~ '^20\d\d-(0[1-9]|1[0-2])(-\d\d)?$' then false
                else substr(expiry_day(text), 9)::integer
                     between 1 and extract(day from (left(text, 7) || '-01')::date + interval '1 month'
                                           - interval '1 day') end;
$$;
