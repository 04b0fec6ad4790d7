-- The stock that a kind of quality record is about: what expires within 180 days, a zone, or all of it.
create or replace function stock_for_record(stock text) returns setof gsp_stock
language sql stable as $$
    select s.* from gsp_stock s
    where case stock when '' then true
                     when '近效期' then expired(s.expiry, 180)
                     else s.hwlx = stock end;
$$;
