-- How much of a goods has to be ordered already, or is on its way.
create or replace function quoted_quantity(spid text) returns numeric
language sql stable as $$
    select coalesce(sum(q.bhshl), 0) from SmartQuoteGoodsSumList q
    where q.spid = quoted_quantity.spid and q.OrderGoodsState in ('1未订货', '2已在途');
$$;
