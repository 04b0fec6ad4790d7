-- What each line of an open bill bears of a rebate: those that have earned it, or all when a cashier takes off more
-- than they cost. What comes back beside the goods bears nothing of theirs.
create or replace function rebate_shares(lshh text, rebate numeric) returns table (RowID bigint, yhje numeric)
language sql stable as $$
    with line as (
        select l.RowID, l.plh, l.sshje, l.is_youhui = '是' as earns from tmp_pos_mxls l
        where l.lshh = rebate_shares.lshh and l.sshje * rebate_shares.rebate >= 0),
    bearer as (
        select b.RowID, b.sshje, sum(b.sshje) over (order by b.plh, b.RowID) as until, sum(b.sshje) over () as total
        from line b where b.earns
            or rebate_shares.rebate > (select coalesce(sum(e.sshje), 0) from line e where e.earns))
    select b.RowID, round(rebate_shares.rebate * b.until / b.total, 2)
        - round(rebate_shares.rebate * (b.until - b.sshje) / b.total, 2)
    from bearer b where b.total <> 0;
$$;
