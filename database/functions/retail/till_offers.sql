-- What the till must know of goods to price them for one customer, by goods: today's prices, from which price on they
-- count for a large bill, and, as goods_offers says, what is on offer.
-- level is the column with the price of the member's level, moment is yyyy-mm-ddHH:MM:SS. Settings come last in each
-- condition: they cost the most.
create or replace function till_offers(spids text[], cardid text, level text, moment text, fdbs text) returns jsonb
language plpgsql stable set plan_cache_mode = force_generic_plan as $$
begin
    return (
    select coalesce(jsonb_object_agg(g.spid, jsonb_strip_nulls(jsonb_build_object(
        'list', g.lshj, 'joinsCardRate', g.IsNo_Card_zhksp = '是', 'isSpecial', g.is_tjsp = '是', 'isHerb',
        g.gsp_yshshx = '中药', 'most', nullif(g.MaxSaleVolume, 0),
        'member', case when g.is_hysp = '是'
                       then coalesce(nullif(case lower(level) when 'huiytj2' then g.huiytj2
                                                              when 'huiytj3' then g.huiytj3
                                                              when 'lshj' then g.lshj when 'zhkj' then g.zhkj end, 0),
                                     g.huiytj) end,
        'day', case when g.is_zhksp = '是'
                         and exists (select from cuxhyr d
                                     where d.hyr = case d.youxj when 1 then extract(day from cast(left(moment, 10) as date))
                                                                when 2 then extract(isodow from cast(left(moment, 10) as date)) end)
                         and setting('零售控制', '启用商品打折', '否') = '是' then g.zhkj end,
        'rebatedFrom', case when g.is_tjsp = '是' and setting('零售控制', '满一定金额优惠特价商品不参与促销', '否') = '是' then null
                            else (select case when s.margin = 0 then 0 when s.margin < 100
                                              then unit_cost(g.spid, '') * (100 + coalesce(g.shlv, 0)) / (100
                                                      - s.margin) end
                                  from (select cast(setting('零售控制', '满一定金额优惠低于毛利率设定值不参与促销',
                                                            '0') as numeric) as margin) s) end)
        || case when exists (select from cuxfamx c where c.spid = g.spid)
                  or exists (select from Promotion_hyxg l where l.spid = g.spid)
                  or exists (select from hyxgspmx l where l.spid = g.spid)
                then goods_offers(g.spid, g.jingd, g.MaxSaleVolume, cardid, moment) else '{}' end)), '{}')
    from till_goods(spids, fdbs) g);
end $$;
