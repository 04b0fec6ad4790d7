-- What is on offer for a goods, as till_offers says it to the till; most goods have nothing. With the low prices that
-- members get only so often, how many pieces there are at `most`, and all goods of the bundles (4) that it is part of.
create or replace function goods_offers(spid text, jingd text, most numeric, cardid text, moment text) returns jsonb
language plpgsql stable as $$
declare
    isPromoted constant boolean := exists (select from cuxfamx c where c.spid = goods_offers.spid);
begin
    return jsonb_build_object(
        'most', least(nullif(most, 0), case
            when isPromoted and coalesce(jingd, '') <> '联营' and setting('零售控制', '允许零售负库存', '是') <> '是'
            then left_at_till(spid) end),
        'promotions', case when isPromoted then (
            select jsonb_agg(jsonb_build_object(
                       'kind', c.youxj, 'price', c.cxjg, 'quantity', c.cxshl, 'amount', c.cxje, 'gift', c.zengpshl,
                       'rate', c.cxkoul, 'name', c.spmch || '*' || c.shpgg)
                       order by c.youxj, c.cxfabh desc, c.plh)
            from cuxfamx c
            where c.spid = goods_offers.spid and c.youxj <> 4 and offer_state(c, moment) = '进行中') end,
        'limits', (select jsonb_agg(l) from member_limits(cardid, spid, left(moment, 10)) l),
        'bundles', (
            select jsonb_object_agg(b.cxfabh, b.parts)
            from (select p.cxfabh, jsonb_object_agg(p.spid,
                                                    jsonb_build_object('pieces', p.pieces, 'price', p.price)) as parts
                  from (select c.cxfabh, c.spid, sum(c.cxshl) as pieces, sum(c.cxshl * c.cxjg) / sum(c.cxshl) as price
                        from cuxfamx c
                        where c.youxj = 4 and c.cxshl > 0
                          and c.cxfabh in (select m.cxfabh from cuxfamx m
                                           where m.spid = goods_offers.spid and m.youxj = 4
                                             and promotion_state(m.cxfabh, moment) = '进行中')
                        group by c.cxfabh, c.spid) p
                  group by p.cxfabh) b));
end $$;
