-- Each line of an open bill bears its part of the rebate: those that have earned it, or all when a cashier takes off
-- more than they cost.
create or replace function share_rebate(lshh text, rebate numeric) returns void
language sql as $$
    with line as (
        select l.RowID, l.plh, l.sshje, l.is_youhui = '是' as earns from tmp_pos_mxls l
        where l.lshh = share_rebate.lshh),
    bearer as (
        select b.RowID, b.sshje, sum(b.sshje) over (order by b.plh, b.RowID) as until, sum(b.sshje) over () as total
        from line b where b.earns or share_rebate.rebate > (select coalesce(sum(e.sshje), 0) from line e where e.earns))
    update tmp_pos_mxls l
    set yhje = round(share_rebate.rebate * b.until / b.total, 2)
        - round(share_rebate.rebate * (b.until - b.sshje) / b.total, 2)
    from bearer b where l.RowID = b.RowID;
$$;
