-- What the server keeps until the shop at the other end of a line has fetched it. It is lost when that was more than
-- max_slot_wal_keep_size.
create or replace function kept_for_lines() returns table (fdbs text, gigabytes numeric, is_lost boolean)
language sql stable as $$
    select l.line, coalesce(pg_wal_lsn_diff(pg_current_wal_lsn(), s.restart_lsn), 0) / 2 ^ 30,
           s.wal_status = 'lost'
    from Chain_Lines l
    join pg_replication_slots s on s.slot_name in (lower(l.line) || '_goods', 'from_' || lower(own_branch()))
                                   and s.database = current_database();
$$;
