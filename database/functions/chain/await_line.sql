-- Waits until both ends of a line have what the other one has sent so far: the names are those of this end's
-- subscription and slots.
create or replace function await_line(subscription text, slots text) returns void
language plpgsql as $$
declare
    written constant pg_lsn := pg_current_wal_lsn();
    patience constant timestamptz := clock_timestamp() + interval '10 minutes';
begin
    while exists (select from pg_subscription_rel r join pg_subscription s on s.oid = r.srsubid
                  where s.subname = subscription and r.srsubstate not in ('r', 's'))
          or exists (select from pg_replication_slots s
                     where s.slot_name like slots and s.confirmed_flush_lsn < written) loop
        if clock_timestamp() > patience then
            raise exception 'the other end doesn''t answer: see PostgreSQL''s log, and run this again';
        end if;
        perform pg_sleep(0.2);
    end loop;
end $$;
