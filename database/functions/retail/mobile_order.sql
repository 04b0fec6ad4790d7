-- The order at the payment provider that a bill waits for, or that has paid it. Money that goes back pays nothing.
create or replace function mobile_order(lshh text) returns DAT_MobilePayOrder
language plpgsql stable as $$
begin
    return (select o from DAT_MobilePayOrder o
            where o.lshh = mobile_order.lshh and o.state in ('待付', '已付')
              and not exists (select from DAT_MobilePayOrder b where b.origin = o.order_sn and b.lshh = '')
            order by o.state = '已付' desc, o.CreateDateTime desc limit 1);
end $$;
