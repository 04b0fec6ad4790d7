-- Keeps the report being written as a draft, in place of an earlier one of it.
create or replace function SPSmart_StockOutGoodsSave_CaoGao(GuidLock text, bm text, ywy text, rq text, jwhCode text,
                                                            Remark text, UserName text, fdbs text default '',
                                                            mkbh text default 'A') returns void
language plpgsql as $$
begin
    if not exists (select from temp_StockoutRegisterDetail t
                   where t.GuidLock = SPSmart_StockOutGoodsSave_CaoGao.GuidLock) then
        if not exists (select from SmartStockoutRegisterMaster_CaoGao m
                       where m.GuidLock = SPSmart_StockOutGoodsSave_CaoGao.GuidLock) then
            perform refuse(1, '没有缺货商品，不能保存草稿');
        end if;
        delete from temp_StockoutRegisterMaster t where t.GuidLock = SPSmart_StockOutGoodsSave_CaoGao.GuidLock;
        if found then -- it was open, and its last line was deleted
            perform drop_draft(GuidLock);
        end if;
        return;
    end if;
    perform drop_draft(GuidLock);
    insert into SmartStockoutRegisterMaster_CaoGao (GuidLock, bm, ywy, rq, jwhCode, Remark, username)
    values (GuidLock, bm, ywy, rq, jwhCode, Remark, UserName);
    perform copy_rows('temp_StockoutRegisterDetail', 'SmartStockoutRegisterDetail_CaoGao', 'GuidLock', GuidLock);
    delete from temp_StockoutRegisterDetail t where t.GuidLock = SPSmart_StockOutGoodsSave_CaoGao.GuidLock;
    delete from temp_StockoutRegisterMaster t where t.GuidLock = SPSmart_StockOutGoodsSave_CaoGao.GuidLock;
end $$;
