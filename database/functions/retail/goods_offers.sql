-- What is on offer for a goods, as till_offers says it to the till; most goods have nothing. With the low prices that
-- members get only so often, how many pieces there are at `most`, and all goods of the bundles that it is part of, which
-- are promotions of the kinds in `together`.
create or replace function goods_offers(spid text, jingd text, most numeric, cardid text, day text,
                                        together integer[]) returns jsonb
language plpgsql stable as $$
declare
    isPromoted constant boolean := exists (select from cuxfamx c where c.spid = goods_offers.spid);
begin
    return jsonb_build_object(
        'most', least(nullif(most, 0), case
            when isPromoted and coalesce(jingd, '') <> '联营' and setting('零售控制', '允许零售负库存', '是') <> '是'
            then left_at_till(spid) end),
        'promotions', case when isPromoted and setting('零售控制', '启用商品促销', '否') = '是' then (
            select jsonb_agg(jsonb_build_object(
                       'kind', c.youxj, 'price', c.cxjg, 'quantity', c.cxshl, 'amount', c.cxje, 'gift', c.zengpshl,
                       'rate', c.cxkoul,
                       'from', c.cxksrq || c.cxkssj, 'until', c.cxjsrq || c.cxjssj, 'name', c.spmch || '*' || c.shpgg)
                       order by c.youxj, c.cxfabh desc, c.plh)
            from cuxfamx c where c.spid = goods_offers.spid) end,
        'limits', (select jsonb_agg(l) from member_limits(cardid, spid, day) l),
        'bundles', (
            select jsonb_object_agg(b.cxfabh, b.parts)
            from (select p.cxfabh, jsonb_object_agg(p.spid,
                                                    jsonb_build_object('pieces', p.pieces, 'price', p.price)) as parts
                  from (select c.cxfabh, c.spid, sum(c.cxshl) as pieces, sum(c.cxshl * c.cxjg) / sum(c.cxshl) as price
                        from cuxfamx c
                        where c.youxj = any (together) and c.cxshl > 0
                          and c.cxfabh in (select m.cxfabh from cuxfamx m
                                           where m.spid = goods_offers.spid and m.youxj = any (together))
                        group by c.cxfabh, c.spid) p
                  group by p.cxfabh) b));
end $$;
