-- Adds the goods of a shelf that lack something to their ceiling to the report being written. No shelf = all goods.
create or replace function SPSmart_ImportStockOutGoodsBy_jwh(GuidLock text, jwhCode text, username text,
                                                             fdbs text default '', mkbh text default 'A',
                                                             out djbh_new text)
language plpgsql as $$
declare
    last_line constant integer := (select coalesce(max(t.dj_sn), 0) from temp_StockoutRegisterDetail t
                                   where t.GuidLock = SPSmart_ImportStockOutGoodsBy_jwh.GuidLock);
begin
    djbh_new := '';
    insert into temp_StockoutRegisterDetail (GuidLock, dj_sn, RowGuid, spid, spbh, zjm, sptm, spmch, shpgg, dw,
                                             shengccj, hshjj, zhongbaozhuang, bhshl, zhongbaoshl, bhje)
    select SPSmart_ImportStockOutGoodsBy_jwh.GuidLock, last_line + row_number() over (order by g.spbh), new_guid(),
           g.spid, g.spbh, g.zjm, g.sptm, g.spmch, g.shpgg, g.dw, g.shengccj, g.hshjj, g.zhongbaozhuang, n.missing,
           coalesce(round(n.missing / nullif(g.zhongbaozhuang, 0), 2), 0),
           round(n.missing * g.hshjj, 2)
    from spkfk g join ordered_goods using (spid)
    left join sellable_stock f on f.spid = g.spid
    cross join lateral (select g.kcsx - greatest(coalesce(f.kcshl, 0), 0) as missing) n
    where n.missing > 0
      and (coalesce(SPSmart_ImportStockOutGoodsBy_jwh.jwhCode, '') = ''
           or exists (select from jwh_vs_spid v join Base_Info_jwh j on j.jwhID = v.jwhID
                      where v.spid = g.spid and j.jwhCode = SPSmart_ImportStockOutGoodsBy_jwh.jwhCode))
      and not exists (select from temp_StockoutRegisterDetail t
                      where t.GuidLock = SPSmart_ImportStockOutGoodsBy_jwh.GuidLock and t.spid = g.spid);
end $$;
