-- The day of what is booked now: today, but neither before the last closing nor before what stands in front of it in the
-- ledger (after). The server's clock may have gone back.
create or replace function booking_day(after text default '') returns text
language plpgsql stable as $$
begin
    return greatest(day_in(0), after, (select max(j.jzrq) from jzlsk j));
end $$;
