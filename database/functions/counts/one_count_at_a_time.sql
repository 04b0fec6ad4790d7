-- The first call wherever differences of a count are booked: two sheets can hold the same goods, and each has to know what the
-- other one has booked. Tills don't wait for it.
create or replace function one_count_at_a_time() returns void
language sql as $$
    select pg_advisory_xact_lock(hashtext('count'));
$$;
