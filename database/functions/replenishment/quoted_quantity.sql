-- How much of a goods has to be ordered already, or is on its way.
create or replace function quoted_quantity(spid text) returns numeric
language sql stable as $$
    select coalesce(sum(c.quantity), 0) from goods_coming(spid) c;
$$;
