-- Refuses an open bill with goods at a low price for members that the card has used up meanwhile, with other bills.
create or replace function check_member_limits(bill tmp_pos_mast) returns void
language plpgsql as $$
declare
    line record;
begin
    for line in select g.spid, m.quantity, m.bought
                from (select l.spid, sum(l.xiangoushl) as shl from tmp_pos_mxls l
                      where l.lshh = bill.lshh and l.xiangoushl <> 0 group by l.spid) g
                cross join lateral (select * from member_limits(bill.cardid, g.spid, bill.rq)
                                    order by cxts desc limit 1) m
                where g.shl > greatest(m.quantity - m.bought, 0) loop
        perform refuse(6, format('%s的会员限购价每人限购 %s 个，这张卡已经买过 %s 个，请返回后重新结账，按现在的价格收款',
                                 goods_label(line.spid), trim_scale(line.quantity), trim_scale(line.bought)));
    end loop;
end $$;
