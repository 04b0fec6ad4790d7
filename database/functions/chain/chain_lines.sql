-- The lines to other shops, and when each was last seen working. A branch has one, to the head office. What is sent
-- over a line stands in a publication: it is empty, or gone, after a backup was read back.
create or replace function chain_lines() returns table (fdbs text, heard timestamptz, is_up boolean, is_joined boolean)
language sql stable as $$
    select l.line, greatest(s.last_msg_receipt_time, l.heard),
           coalesce(s.last_msg_receipt_time > clock_timestamp() - interval '2 minutes', false),
           exists (select from pg_publication p join pg_publication_rel r on r.prpubid = p.oid
                   where p.pubname in ('requests', 'to_' || lower(l.line)))
    from Chain_Lines l
    left join pg_subscription u on u.subname in ('from_' || lower(l.line), lower(own_branch()) || '_goods')
                                   and u.subdbid = (select d.oid from pg_database d
                                                    where d.datname = current_database())
    left join pg_stat_subscription s on s.subid = u.oid and s.relid is null;
$$;
