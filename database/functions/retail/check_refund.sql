-- Refuses to pay back more than was paid, or otherwise than it was paid where that matters.
create or replace function check_refund(lshh text) returns void
language plpgsql as $$
declare
    slip constant text := (select max(l.sale_xiaoph) from tmp_pos_mxls l where l.lshh = check_refund.lshh);
    open constant numeric := paid_for_goods(slip);
    back constant numeric := (select -sum(j.sshje) from tmp_pos_jels j where j.lshh = check_refund.lshh);
    due constant numeric := refund_due(lshh, slip);
    -- When the refund was made; the cashier may have kept something.
    planned constant numeric := (select m.moling - sum(l.sshje - l.yhje) from tmp_pos_mast m
                                 join tmp_pos_mxls l on l.lshh = m.lshh
                                 where m.lshh = check_refund.lshh group by m.lshh);
    -- then
    seen constant numeric := (select cast(m.cuxiao ->> 'left' as numeric) from tmp_pos_mast m
                              where m.lshh = check_refund.lshh);
    bound_ways constant text[] := array[book_of('card'), book_of('points'), book_of('credit')];
    bound numeric;
    wrong text;
    sent constant DAT_MobilePayOrder := mobile_order(lshh);
begin
    if sent.money <> (select coalesce(sum(j.sshje), 0) from tmp_pos_jels j join zhbuzl z using (jsfsid)
                      where j.lshh = check_refund.lshh and z.IsNo_MobilePay = '是') then
        perform refuse(6, format('%s 元已经提交退到顾客的手机，请不要再用其他方式退款', as_money(-sent.money)));
    elsif exists (select from tmp_pos_mxls l where l.sale_xiaoph = slip and l.lshh <> check_refund.lshh
                  and not is_paid(l.lshh)
                                               and (mobile_order(l.lshh)).order_sn is not null) then
        perform refuse(3, format('小票 %s 有一笔手机退款还没有结果，完成以后才能再退', slip));
    end if;
    if back > open then
        perform refuse(5, format('小票 %s 只剩 %s 元可退，不能退 %s 元', slip, as_money(open), as_money(back)));
    elsif sent.order_sn is null and (planned <> due or seen <> (select sum(f.shl) from refundable(slip) f)) then
        perform refuse(6, format('小票 %s 刚才又退了其他商品%s，请取消收款后重新“退货记账”', slip,
                                 case when seen is null then format('，现在应退 %s 元', as_money(due)) end));
    elsif back > due then
        perform refuse(1, format('退货商品共 %s 元，不能退 %s 元', as_money(due), as_money(back)));
    end if;
    select j.jsfsmch into wrong
    from tmp_pos_jels j left join owed_back(slip) o on (o.jsfsid, o.cardid) = (j.jsfsid, coalesce(j.cardid, ''))
    where j.lshh = check_refund.lshh and j.sshje < 0 and j.jsfsid = any (bound_ways)
      and -j.sshje > coalesce(o.money, 0) limit 1;
    if wrong is not null then
        perform refuse(5, format('小票 %s 没有用“%s”付过这么多，请重新选择退款方式', slip, wrong));
    end if;
    select coalesce(sum(o.money), 0) into bound from owed_back(slip) o;
    select string_agg(format('“%s”%s 元', z.jsfsmch, as_money(least(o.money, back - (open - bound)))), '、')
    into wrong from owed_back(slip) o join zhbuzl z on z.jsfsid = o.jsfsid;
    if (select -sum(j.sshje) from tmp_pos_jels j
        where j.lshh = check_refund.lshh and j.jsfsid <> all (bound_ways)) > open - bound then
        perform refuse(5, format('小票 %s 要按原方式退回%s，其他方式最多退 %s 元', slip, wrong, as_money(open - bound)));
    end if;
end $$;
