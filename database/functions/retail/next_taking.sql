-- Numbers what a till takes. takings_until waits for whoever has a number and isn't done yet.
create or replace function next_taking() returns bigint
language plpgsql as $$
begin
    perform pg_advisory_xact_lock_shared(hashtext('takings'));
    return nextval('taking_serial');
end $$;
