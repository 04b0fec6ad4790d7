-- The lines to other shops, and when each was last seen working. A branch has one, to the head office.
create or replace function chain_lines() returns table (line text, fdbs text, heard timestamptz, is_up boolean)
language sql stable as $$
    select s.subname, case when s.subname like 'from\_%' then upper(substr(s.subname, 6))
                           else (select f.fdbs from Chain_Info_FenDian f where f.IsNo_ZongDian = '是' limit 1) end,
           greatest(s.last_msg_receipt_time, l.heard), coalesce(s.last_msg_receipt_time > clock_timestamp() - interval '2 minutes', false)
    from pg_stat_subscription s
    join pg_subscription u on u.oid = s.subid and u.subdbid = (select d.oid from pg_database d where d.datname = current_database())
    left join Chain_Lines l on l.line = s.subname
    where s.relid is null;
$$;
