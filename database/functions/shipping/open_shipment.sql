-- Locks a shipment that hasn't left yet.
create or replace function open_shipment(lshh text) returns void
language plpgsql as $$
begin
    perform from wlglhz h where h.lshh = open_shipment.lshh for update;
    if not found then
        perform refuse(3, format('发货单 %s 已经发货或删除，请刷新', lshh));
    end if;
end $$;
