-- Where goods of a kind belong, like 拆零区 or 不合格品区: a location of the own branch, first the one that came with the
-- program.
create or replace function place_of(kind text) returns text
language sql stable as $$
    select h.hw from places h join huoweizl l on l.hw = h.hw where h.hwlx = kind
    order by h.here desc, l.is_gsp = '是' desc, h.hw limit 1;
$$;
