-- Refuses a rebate that brings goods below the lowest price of their place, as a typed price would. What the shop
-- itself offers a large bill may.
create or replace function check_rebate(lshh text, rebate numeric) returns void
language plpgsql as $$
declare
    line record;
begin
    if rebate <= 0 or exists (select from tmp_pos_mast m, jsonb_to_recordset(m.cuxiao -> 'rebates') r(money numeric)
                              where m.lshh = check_rebate.lshh and r.money >= rebate) then
        return;
    end if;
    select l.spid, p.hw, p.zdshj, l.left into line
    from (select b.spid, b.hw, b.dj, round((b.sshje - s.yhje) / b.shl, 2) as left
          from tmp_pos_mxls b join rebate_shares(check_rebate.lshh, rebate) s on s.RowID = b.RowID
          where b.shl > 0) l
    join hwsp p on (p.spid, p.hw) = (l.spid, l.hw)
    where l.left < p.zdshj and p.zdshj <= l.dj limit 1;
    if line.left < 0 then       -- rounding up asks for a little more than the goods cost
        perform refuse(6, format('优惠 %s 元超过了商品金额，请减少优惠', as_money(rebate)));
    elsif found then
        perform refuse(6, format('%s在%s的最低售价是 %s 元，优惠 %s 元以后只有 %s 元，请减少优惠', goods_label(line.spid),
                                 place_label(line.hw), trim_scale(line.zdshj), as_money(rebate), as_money(line.left)));
    end if;
end $$;
