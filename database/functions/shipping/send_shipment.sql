-- The vehicle leaves: nothing of the shipment can be changed any more.
create or replace function send_shipment(lshh text) returns void
language plpgsql as $$
begin
    perform open_shipment(lshh);
    perform refuse_reversed(lshh, '请从车上取下，删除发货单后重新填写');
    perform copy_rows('wlglhz', 'wlglhz_yfh', 'lshh', lshh, '{"fhbz": "是"}');
    perform copy_rows('wlglmx', 'wlglmx_yfh', 'lshh', lshh);
    delete from wlglmx l where l.lshh = send_shipment.lshh;
    delete from wlglhz h where h.lshh = send_shipment.lshh;
end $$;
