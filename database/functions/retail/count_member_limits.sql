-- What a member has bought at a low price that comes only so often, by day. What comes back wasn't bought.
create or replace function count_member_limits(bill tmp_pos_mast) returns void
language plpgsql as $$
begin
    with bought as (
        select l.spid, coalesce((select s.rq from sold_bills s where s.xiaoph = l.sale_xiaoph and l.sale_xiaoph <> ''),
                                bill.rq) as rq,
               sum(l.xiangoushl) as shl
        from pos_mxls l
        where l.lshh = bill.lshh and l.xiangoushl <> 0 and bill.cardid <> '' group by 1, 2),
    that_day as (
        insert into hyxgspcs as b (cardid, spid, rq, xsshl) select bill.cardid, n.spid, n.rq, n.shl from bought n
        on conflict (cardid, spid, rq) do update set xsshl = b.xsshl + excluded.xsshl)
    insert into Retail_Promotion_hyxgspsl as b (CardID, spid, rq, xsshl) select bill.cardid, n.spid, n.rq, n.shl
    from bought n
    on conflict (CardID, spid, rq) do update set xsshl = b.xsshl + excluded.xsshl;
end $$;
