-- What the provider has said: 已付, 未付, 等待 (not paid so far, or never heard of), or nothing. Said twice or late it
-- changes nothing twice; money that came after a refusal counts, but one payment pays one order. Gives the state that
-- holds now.
create or replace function hear_mobile_order(
    order_sn text, said text, Pay_Order_sn text default '', PayChannel text default '', message text default '')
returns text language plpgsql as $$
declare
    mine DAT_MobilePayOrder;
    paid DAT_MobilePayDetail; -- the payment whose money goes back
    sale text;
begin
    select * into mine from DAT_MobilePayOrder o where o.order_sn = hear_mobile_order.order_sn for update;
    if said = '已付' and mine.money > 0 and exists (
            select from DAT_MobilePayOrder o
            where o.Pay_Order_sn = nullif(hear_mobile_order.Pay_Order_sn, '') and o.order_sn <> mine.order_sn
                and o.money > 0 and o.state in ('已付', '入账', '退回')) then
        said := '等待';
        message := format('支付平台的付款 %s 已经付过另一张小票', Pay_Order_sn);
        Pay_Order_sn := '';
    end if;
    if mine.state = '待付' and said = '未付' then
        mine.state := '未付';
    elsif mine.state = '待付' and said = '等待' and mine.money > 0
      and mine.CreateDateTime < clock_timestamp() - interval '10 minutes' then
        mine.state := '未付'; -- a code that a customer has shown lives a minute
        message := '超时未付';
    elsif said = '已付' and mine.state in ('待付', '未付') then
        mine.state := case when mine.lshh = '' then '入账' else '已付' end;
        if mine.money < 0 then
            sale := coalesce((select o.djbh from DAT_MobilePayOrder o where o.order_sn = mine.origin), mine.origin);
            select * into paid from DAT_MobilePayDetail d where d.djbh = sale order by d.RowID limit 1;
        end if;
        insert into DAT_MobilePayDetail (rq, ontime, djbh, sshje, PayName, pay_method, PayChannel, Pay_Order_sn,
                                         PayMoney, cashier_id, mch_ori_order_no, fdbs)
        select day_in(0), to_char(clock_timestamp(), 'hh24:mi:ss'), mine.djbh,
               case when mine.money < 0 and mine.lshh <> '' then -coalesce((select m.sshje from retmast m
                       where m.djbh = sale), 0) else mine.money end,
               mine.PayName, case when mine.money < 0 then coalesce(paid.pay_method, 'Q') else '' end,
               hear_mobile_order.PayChannel, hear_mobile_order.Pay_Order_sn, mine.money,
               coalesce((select c.cashier_id from S_ConfigMobilePay c
                         where (c.PayName, c.PayType) = (mine.PayName, '刷卡支付')), ''),
               coalesce(sale, ''), mine.fdbs;
        if mine.lshh = '' then
            update DAT_MobilePayOrder o set state = '退回' where o.order_sn = mine.origin;
        end if;
    end if;
    update DAT_MobilePayOrder o
    set state = mine.state, message = coalesce(nullif(hear_mobile_order.message, ''), o.message),
        Pay_Order_sn = coalesce(nullif(hear_mobile_order.Pay_Order_sn, ''), o.Pay_Order_sn),
        PayChannel = coalesce(nullif(hear_mobile_order.PayChannel, ''), o.PayChannel)
    where o.order_sn = mine.order_sn;
    return mine.state;
end $$;
