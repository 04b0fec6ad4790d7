-- Lays out the lines of the chosen reports for confirmation.
create or replace function SPSmart_StockOutGoodsDetail(GuidLock text, username text, fdbs text default '',
                                                       mkbh text default 'A') returns void
language plpgsql as $$
begin
    delete from SmartStockOutGoodsDetail d where d.GuidLock = SPSmart_StockOutGoodsDetail.GuidLock;
    insert into SmartStockOutGoodsDetail (RowGuid, GuidLock, djbh, dj_sn, spid, spbh, spmch, shpgg, dw, shengccj, bhshl)
    select new_guid(), m.GuidLock, d.djbh, d.dj_sn, d.spid, d.spbh, d.spmch, d.shpgg, d.dw, d.shengccj, d.bhshl
    from SmartStockOutGoodsMaster m join SmartStockoutRegisterDetail d using (djbh)
    where m.GuidLock = SPSmart_StockOutGoodsDetail.GuidLock;
end $$;
