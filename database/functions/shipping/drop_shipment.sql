-- Takes a shipment apart; its goods can go with another one.
create or replace function drop_shipment(lshh text) returns void
language plpgsql as $$
declare
    documents constant text[] := array(select distinct l.djbh from wlglmx l where l.lshh = drop_shipment.lshh);
begin
    perform open_shipment(lshh);
    delete from wlglmx l where l.lshh = drop_shipment.lshh;
    delete from wlglhz h where h.lshh = drop_shipment.lshh;
    perform mark_shipped(documents);
end $$;
