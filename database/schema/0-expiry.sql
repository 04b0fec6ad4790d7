-- The day on which a batch expires, empty when it doesn't say. A month counts from its first day.
create or replace function expiry_day(sxrq text) returns text
language sql immutable parallel safe as $$
    select case length(trim(sxrq)) when 7 then trim(sxrq) || '-01' else coalesce(trim(sxrq), '') end
$$;

-- Whether a batch or a certificate has run out by a day. One without a date hasn't. A month is less than its first day.
create or replace function expired_by(sxrq text, day text) returns boolean
language sql immutable parallel safe as $$
    select trim(sxrq) between '0' and day
$$;

-- Today, or so many days later. Asked of thousands, (select day_in(n)) is worked out only once. A clock that stands before
-- the first day in the books has lost its battery: the last one there is nearer, until somebody sets the clock.
create or replace function day_in(days integer) returns text
language plpgsql stable parallel safe as $$
declare
    today date := current_date;
begin
    if to_char(today, 'yyyy-mm-dd') < (select min(s.rq) from splsk s) then
        today := greatest((select max(s.rq) from splsk s), (select max(j.jzrq) from jzlsk j))::date;
    end if;
    return to_char(today + days, 'yyyy-mm-dd');
end $$;
create or replace function expired(sxrq text, within integer default 0) returns boolean
language sql stable parallel safe as $$
    select expired_by(sxrq, day_in(within))
$$;
