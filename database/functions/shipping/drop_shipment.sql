-- Takes a shipment apart; its documents can go with another one.
create or replace function drop_shipment(lshh text) returns void
language plpgsql as $$
begin
    perform open_shipment(lshh);
    update cwk c set yifahuo = '否' where c.djbh in (select l.djbh from wlglmx l where l.lshh = drop_shipment.lshh);
    delete from wlglmx l where l.lshh = drop_shipment.lshh;
    delete from wlglhz h where h.lshh = drop_shipment.lshh;
end $$;
