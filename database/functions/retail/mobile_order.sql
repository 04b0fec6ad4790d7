-- The order at the payment provider that a bill waits for, or that has paid it. Money that goes back pays nothing, nor
-- does that of a customer whose goods have all made place for others.
create or replace function mobile_order(lshh text) returns DAT_MobilePayOrder
language plpgsql stable as $$
begin
    return (select o from DAT_MobilePayOrder o
            where o.lshh = mobile_order.lshh and o.state in ('待付', '已付')
              and not exists (select from DAT_MobilePayOrder b where b.origin = o.order_sn and b.lshh = '')
              and coalesce((select min(l.RowID) from tmp_pos_mxls l where l.lshh = o.lshh) <= o.line, true)
            order by o.state = '已付' desc, o.CreateDateTime desc limit 1);
end $$;
