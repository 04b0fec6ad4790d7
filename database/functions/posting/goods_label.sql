-- How a message names a goods.
create or replace function goods_label(spid text) returns text
language sql stable as $$
    select coalesce((select '商品“' || concat_ws(' ', nullif(g.spbh, ''), g.spmch, nullif(g.shpgg, '')) || '”'
                     from spkfk g where g.spid = goods_label.spid),
                    '商品“' || coalesce(goods_label.spid, '') || '”');
$$;
