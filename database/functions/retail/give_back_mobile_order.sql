-- Money that pays for nothing goes back. Called again it gives the same order.
create or replace function give_back_mobile_order(order_sn text) returns DAT_MobilePayOrder
language sql as $$
    insert into DAT_MobilePayOrder (order_sn, djbh, ktid, fdbs, money, origin, PayName, username)
    select o.order_sn || 'T', o.djbh, o.ktid, o.fdbs, -o.money, o.order_sn, o.PayName, o.username
    from DAT_MobilePayOrder o where o.order_sn = give_back_mobile_order.order_sn and o.state = '已付'
    on conflict do nothing;
    select * from DAT_MobilePayOrder o where o.order_sn = give_back_mobile_order.order_sn || 'T';
$$;
