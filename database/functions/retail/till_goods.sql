-- Goods as the till takes them into a line, those in stock first, at the branch's own price where it has one.
create or replace function till_goods(spids text[], fdbs text) returns setof SPRetail_SelectInfo_row
language sql stable as $$
    select g.spid, g.spbh, g.spmch, g.shpgg, g.shpchd, g.shengccj, g.dw,
           p.lshj, g.huiytj, p.lshj * cast(setting('零售控制', '会员日全场折扣扣率', '100') as numeric) * 0.01, g.is_hysp,
           case when exists (select from cuxhyrspmx x where x.spid = g.spid) then '否' else '是' end,
           g.IsNo_Card_zhksp, g.is_tjsp, g.gsp_yshshx, g.chflx, g.jingd, g.shlv, g.MaxSaleVolume, g.huiytj2, g.huiytj3,
           '', '', '', '', 0.0,
           case when is_stopped(g.spid) then '停售'
                when coalesce(f.kcshl, 0) <= (select coalesce(sum(m.shl), 0) from pos_mxls m where m.spid = g.spid)
                  or exists (select from usable_batches('till', g.spid) b where b.shl > 0)
                  or units_in_packs(g.spid) > 0 then '合格'
                else '没有可以销售的批号' end,
           g.isno_pchfxs, cast(trim_scale(coalesce(f.kcshl, 0)) as text),
           g.msfx_IsNo_HintTraceCode, g.msfx_ProductCode, g.drug_ent_base_info_id
    from unnest(spids) with ordinality found(spid, place)
    join spkfk g on g.spid = found.spid
    left join spkfjc f on f.spid = g.spid
    left join Chain_ShangPin_PriceList own on (own.fdbs, own.spid) = (till_goods.fdbs, g.spid) and own.lshj > 0
    cross join lateral (select coalesce(own.lshj, g.lshj) as lshj) p
    order by coalesce(f.kcshl, 0) > 0 desc, found.place;
$$;
