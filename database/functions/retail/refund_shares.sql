-- The rebate of each line of an open refund, so that all of them pay back `money`: a line brings what its goods cost
-- less now (cuxiao). What is kept back for others that stay is taken off those first that have lost their offer, and of
-- none more than it brings.
create or replace function refund_shares(lshh text, money numeric) returns table (RowID bigint, yhje numeric)
language sql stable as $$
    with line as (
        select l.RowID, l.sshje, greatest(round(coalesce(cast(m.cuxiao -> 'brings' ->> l.spid as numeric),
                                                         sum(l.yhje - l.sshje) over goods)
                                                * case when sum(l.sshje) over goods = 0 then l.shl / sum(l.shl) over goods
                                                       else l.sshje / sum(l.sshje) over goods end, 2), 0) as brings
        from tmp_pos_mast m join tmp_pos_mxls l on l.lshh = m.lshh
        where m.lshh = refund_shares.lshh window goods as (partition by l.spid)),
    turn as (
        select l.*, row_number() over turn as place, sum(l.brings) over turn - l.brings as before,
               sum(l.brings) over () - refund_shares.money as less
        from line l window turn as (order by abs(l.sshje + l.brings) desc, l.brings desc, l.RowID))
    select t.RowID, t.sshje + t.brings - case when t.less > 0 then least(greatest(t.less - t.before, 0), t.brings)
                                              when t.place = 1 then t.less else 0 end
    from turn t;
$$;
