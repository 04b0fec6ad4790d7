-- A number for the end of a reconciliation: all money with a lower one can be seen by the next statement. It waits without
-- standing in anybody's way, so that no till waits for it.
create or replace function takings_until() returns bigint
language plpgsql as $$
declare
    until constant bigint := nextval('taking_serial');
begin
    while not pg_try_advisory_lock(hashtext('takings')) loop
        perform pg_sleep(0.01);
    end loop;
    perform pg_advisory_unlock(hashtext('takings'));
    return until;
end $$;
