-- How much of a goods has to be ordered already, or is on its way.
create or replace function quoted_quantity(spid text) returns numeric
language plpgsql stable as $$
begin
    return coalesce((select c.quantity from goods_coming c where c.spid = quoted_quantity.spid), 0);
end $$;
