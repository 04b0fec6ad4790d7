-- What a paid bill means for the member: points and total spent.
-- A refund takes back what its lines have earned when they were sold, also from a card that is lost by now.
create or replace function reward_member(bill tmp_pos_mast) returns void
language plpgsql as $$
declare
    sale retmast;
    points numeric;
begin
    if bill.djlx = '814' then
        select m.* into sale from retmast m join pos_mxls l on m.xiaoph = l.sale_xiaoph
        where l.lshh = bill.lshh and l.sale_xiaoph <> '' limit 1;
        if exists (select from refundable(sale.xiaoph) f where f.shl > 0) then
            -- What stays may cost more than it did: then less comes back than was paid for these pieces, or more than
            -- the nothing that free ones have cost. Where no line says what it has earned, its money does.
            select coalesce(back.earned * back.less / nullif(back.paid, 0), -sold.points * back.less / nullif(sold.paid, 0), 0)
                   * earning_part(bill.lshh) / nullif(earning_part(sale.lshh), 0)
            into points
            from (select r.earned, r.paid, coalesce(cast(bill.cuxiao ->> 'less' as numeric), r.paid) as less
                  from (select sum(s.hdjifen * l.shl / s.shl) as earned, -sum((s.sshje - s.yhje) * l.shl / s.shl) as paid
                        from pos_mxls l join retmxls s on (s.lshh, s.plh) = (sale.lshh, l.sale_plh)
                        where l.lshh = bill.lshh) r) back
            cross join (select sum(s.sshje - s.yhje) as paid,
                               (select sum(r.jifen) from DAT_CardRecords r
                                where (r.CardID, r.djbh, r.lx) = (bill.cardid, sale.djbh, '积分')) as points
                        from retmxls s where s.lshh = sale.lshh) sold;
        else    -- the last part takes what is left
            points := -(select coalesce(sum(r.jifen), 0) from sale_and_refunds(sale.xiaoph) b
                        join DAT_CardRecords r on (r.CardID, r.djbh, r.lx) = (bill.cardid, b.djbh, '积分'));
        end if;
    else
        with earned as (update pos_mxls l set hdjifen = e.points from earned_points(bill.lshh, bill.rq) e
                        where (l.lshh, l.plh) = (bill.lshh, e.plh) returning e.points)
        select sum(e.points) into points from earned e;
    end if;
    perform move_card(bill.cardid, bill.djbh, '积分', jifen => round(points, 2), ljxfe => bill.sshje,
                      Remark => '零售', username => bill.shky collate "default", fdbs => bill.fdbs);
end $$;
