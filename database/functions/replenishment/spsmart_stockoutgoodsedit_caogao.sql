-- Takes a draft up again. It stays until its report is posted.
create or replace function SPSmart_StockOutGoodsEdit_CaoGao(GuidLock text, bm text, ywy text, rq text, jwhCode text,
                                                            Remark text, UserName text, fdbs text default '',
                                                            mkbh text default 'A') returns void
language plpgsql as $$
begin
    perform from SmartStockoutRegisterMaster_CaoGao m where m.GuidLock = SPSmart_StockOutGoodsEdit_CaoGao.GuidLock
    for update;
    if not found then
        perform refuse(2, '这张草稿已被删除，请重新选择');
    elsif exists (select from temp_StockoutRegisterDetail t
                  where t.GuidLock = SPSmart_StockOutGoodsEdit_CaoGao.GuidLock) then
        perform refuse(4, '这张草稿正在另一处编辑，请先在那里保存');
    end if;
    delete from temp_StockoutRegisterMaster t where t.GuidLock = SPSmart_StockOutGoodsEdit_CaoGao.GuidLock;
    perform copy_rows('SmartStockoutRegisterMaster_CaoGao', 'temp_StockoutRegisterMaster', 'GuidLock', GuidLock);
    perform copy_rows('SmartStockoutRegisterDetail_CaoGao', 'temp_StockoutRegisterDetail', 'GuidLock', GuidLock);
end $$;
