-- The day on which a batch expires, empty when it doesn't say. A month counts from its first day.
create or replace function expiry_day(sxrq text) returns text
language sql immutable as $$
    select case length(trim(sxrq)) when 7 then trim(sxrq) || '-01' else coalesce(trim(sxrq), '') end;
$$;
