-- Somebody has settled with customer and provider what can't go back by itself.
create or replace function settle_mobile_order(order_sn text, username text) returns void
language sql as $$
    update DAT_MobilePayOrder o set state = '退回', message = '人工处理：' || username
    where o.order_sn = settle_mobile_order.order_sn and o.state = '已付';
$$;
