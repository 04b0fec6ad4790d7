-- Goods as the till takes them into a line, at the branch's own price where it has one.
create or replace function till_goods(spids text[], fdbs text) returns setof SPRetail_SelectInfo_row
language sql stable as $$
    select g.spid, g.spbh, g.spmch, g.shpgg, g.shpchd, g.shengccj, g.dw,
           p.lshj, g.huiytj, p.lshj * cast(setting('零售控制', '会员日全场折扣扣率', '100') as numeric) * 0.01, g.is_hysp,
           case when exists (select from cuxhyrspmx x where x.spid = g.spid) then '否' else '是' end,
           g.IsNo_Card_zhksp, g.is_tjsp, g.gsp_yshshx, g.chflx, g.jingd, g.shlv, g.MaxSaleVolume, g.huiytj2, g.huiytj3,
           '', '', '', '', 0.0, till_state(g.spid),
           g.isno_pchfxs,
           cast(trim_scale(coalesce((select f.kcshl from spkfjc f where f.spid = g.spid), 0)
                           - coalesce((select sum(w.shl) from pos_mxls w where w.spid = g.spid), 0)) as text), -- paid for
           g.msfx_IsNo_HintTraceCode, g.msfx_ProductCode, g.drug_ent_base_info_id, cast(null as text)
    from spkfk g
    left join Chain_ShangPin_PriceList own on (own.fdbs, own.spid) = (till_goods.fdbs, g.spid) and own.lshj > 0
    cross join lateral (select coalesce(own.lshj, g.lshj) as lshj) p
    where g.spid = any (spids);
$$;
