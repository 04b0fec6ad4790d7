-- What speaks against selling goods from a place, or from any when it isn't known yet, at this price: the lowest one
-- that is set there (最低售价限制 in 货位数量查询). Null when nothing does; what costs nothing is a gift.
create or replace function too_cheap(spid text, hw text, price numeric) returns text
language sql stable as $$
    select format('%s在%s的最低售价是 %s 元，不能卖 %s 元，请重新填写单价', goods_label(p.spid), place_label(p.hw), trim_scale(p.zdshj),
                  trim_scale(price))
    from (select * from hwsp s
          where s.spid = too_cheap.spid and (s.hw = too_cheap.hw or coalesce(too_cheap.hw, '') = '' and s.hwshl > 0)
          order by s.zdshj limit 1) p
    where p.zdshj > price and price > 0;
$$;
