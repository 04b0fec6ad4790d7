-- All lines are through: the reports are done, the work rows go.
create or replace function SPSmart_ConfirmStockOutGoodsNextBill_Init(GuidLock text, fdbs text default '',
                                                                     mkbh text default 'A') returns void
language plpgsql as $$
begin
    update SmartStockoutRegisterMaster m set is_zx = '是'
    from SmartStockOutGoodsMaster w where w.GuidLock = SPSmart_ConfirmStockOutGoodsNextBill_Init.GuidLock
      and w.djbh = m.djbh;
    delete from SmartStockOutGoodsDetail d where d.GuidLock = SPSmart_ConfirmStockOutGoodsNextBill_Init.GuidLock;
    delete from SmartStockOutGoodsMaster w where w.GuidLock = SPSmart_ConfirmStockOutGoodsNextBill_Init.GuidLock;
end $$;
