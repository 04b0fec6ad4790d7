create or replace function expired(sxrq text) returns boolean
language sql stable as $$
    select coalesce(sxrq, '') <> '' and expiry_day(sxrq) <= to_char(current_date, 'yyyy-mm-dd');
$$;
