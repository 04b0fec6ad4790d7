-- What the till must know of goods to price them for one customer, by goods: today's prices, what is on offer, from
-- which price on they count for a large bill, the low prices that members get only so often, and all goods of the
-- bundles that they are part of, which are promotions of the kinds in `together`.
-- level is the column with the price of the member's level. Settings come last in each condition: they cost the most.
create or replace function till_offers(spids text[], cardid text, level text, day text, fdbs text,
                                       together integer[]) returns jsonb
language plpgsql stable set plan_cache_mode = force_generic_plan as $$
begin
    return (
    select coalesce(jsonb_object_agg(g.spid, jsonb_strip_nulls(jsonb_build_object(
        'list', g.lshj, 'joinsCardRate', g.IsNo_Card_zhksp = '是', 'isSpecial', g.is_tjsp = '是', 'isHerb',
        g.gsp_yshshx = '中药', 'most', least(nullif(g.MaxSaleVolume, 0), case
            when exists (select from cuxfamx c where c.spid = g.spid) and coalesce(g.jingd, '') <> '联营'
                 and setting('零售控制', '允许零售负库存', '是') <> '是' then left_at_till(g.spid) end),
        'member', case when g.is_hysp = '是'
                       then coalesce(nullif(case lower(level) when 'huiytj2' then g.huiytj2
                                                              when 'huiytj3' then g.huiytj3
                                                              when 'lshj' then g.lshj when 'zhkj' then g.zhkj end, 0),
                                     g.huiytj) end,
        'day', case when g.is_zhksp = '是'
                         and exists (select from cuxhyr d, cast(till_offers.day as date) today
                                     where d.hyr = case d.youxj when 1 then extract(day from today)
                                                                when 2 then extract(isodow from today) end)
                         and setting('零售控制', '启用商品打折', '否') = '是' then g.zhkj end,
        'rebatedFrom', case when g.is_tjsp = '是' and setting('零售控制', '满一定金额优惠特价商品不参与促销', '否') = '是' then null
                            else (select case when s.margin = 0 then 0 when s.margin < 100
                                              then unit_cost(g.spid, '') * (100 + coalesce(g.shlv, 0)) / (100
                                                      - s.margin) end
                                  from (select cast(setting('零售控制', '满一定金额优惠低于毛利率设定值不参与促销',
                                                            '0') as numeric) as margin) s) end,
        'promotions', case when exists (select from cuxfamx c where c.spid = g.spid)
                                and setting('零售控制', '启用商品促销', '否') = '是' then (
            select jsonb_agg(jsonb_build_object(
                       'kind', c.youxj, 'price', c.cxjg, 'quantity', c.cxshl, 'amount', c.cxje, 'gift', c.zengpshl,
                       'rate', c.cxkoul,
                       'from', c.cxksrq || c.cxkssj, 'until', c.cxjsrq || c.cxjssj, 'name', c.spmch || '*' || c.shpgg)
                       order by c.youxj, c.cxfabh desc, c.plh)
            from cuxfamx c where c.spid = g.spid) end,
        'limits', (select jsonb_agg(l) from member_limits(till_offers.cardid, g.spid, till_offers.day) l),
        'bundles', (
            select jsonb_object_agg(b.cxfabh, b.parts)
            from (select p.cxfabh, jsonb_object_agg(p.spid,
                                                    jsonb_build_object('pieces', p.pieces, 'price', p.price)) as parts
                  from (select c.cxfabh, c.spid, sum(c.cxshl) as pieces, sum(c.cxshl * c.cxjg) / sum(c.cxshl) as price
                        from cuxfamx c
                        where c.youxj = any (together) and c.cxshl > 0
                          and c.cxfabh in (select m.cxfabh from cuxfamx m
                                           where m.spid = g.spid and m.youxj = any (together))
                        group by c.cxfabh, c.spid) p
                  group by p.cxfabh) b)))), '{}')
    from till_goods(spids, fdbs) g);
end $$;
