-- The day on which a batch expires, empty when it doesn't say. A month counts from its first day.
create or replace function expiry_day(sxrq text) returns text
language sql immutable as $$
    select case length(trim(sxrq)) when 7 then trim(sxrq) || '-01' else coalesce(trim(sxrq), '') end
$$;

-- Whether a batch or a certificate has run out, or will within so many days. One without a date hasn't.
create or replace function expired(sxrq text, within integer default 0) returns boolean
language sql stable as $$
    select expiry_day(sxrq) between '0' and to_char(current_date + within, 'yyyy-mm-dd')
$$;
