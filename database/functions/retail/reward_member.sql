-- What a paid bill means for the member: points and total spent.
-- A refund takes all of it back, also from a card that is lost by now.
create or replace function reward_member(bill tmp_pos_mast) returns void
language plpgsql as $$
declare
    sale retmast;
    points numeric;
begin
    if bill.djlx = '814' then
        select m.* into sale from retmast m join pos_mxls l on m.xiaoph = l.sale_xiaoph
        where l.lshh = bill.lshh and l.sale_xiaoph <> '' limit 1;
        select coalesce(sum(r.jifen), 0) into points from DAT_CardRecords r
        where (r.CardID, r.djbh, r.lx) = (bill.cardid, sale.djbh, '积分');
        if exists (select from refundable(sale.xiaoph) f where f.shl > 0) then
            -- What stays may cost more than it did: then less comes back than was paid for these pieces, or more than
            -- the nothing that free ones have cost.
            select points * coalesce(
                       points_weight(bill.lshh, sale.rq) / nullif(points_weight(sale.lshh, sale.rq), 0)
                       * case when back.less is null then 1 else back.less / nullif(back.paid, 0) end,
                       -back.less / nullif((select sum(s.sshje - s.yhje) from retmxls s where s.lshh = sale.lshh), 0),
                       0)
            into points
            from (select cast(bill.cuxiao ->> 'less' as numeric) as less,
                         -sum((s.sshje - s.yhje) * l.shl / s.shl) as paid
                  from pos_mxls l join retmxls s on (s.lshh, s.plh) = (sale.lshh, l.sale_plh)
                  where l.lshh = bill.lshh) back;
            points := points * earning_part(bill.lshh) / nullif(earning_part(sale.lshh), 0);
        else    -- the last part takes what is left
            points := -(select coalesce(sum(r.jifen), 0) from sale_and_refunds(sale.xiaoph) b
                        join DAT_CardRecords r on (r.CardID, r.djbh, r.lx) = (bill.cardid, b.djbh, '积分'));
        end if;
    else
        points := points_weight(bill.lshh, bill.rq) * earning_part(bill.lshh);
    end if;
    perform move_card(bill.cardid, bill.djbh, '积分', jifen => round(points, 2), ljxfe => bill.sshje,
                      Remark => '零售', username => bill.shky, fdbs => bill.fdbs);
end $$;
