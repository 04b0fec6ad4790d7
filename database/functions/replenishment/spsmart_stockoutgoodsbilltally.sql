-- Posts a report of goods that run short. The replenishment centre picks it up.
create or replace function SPSmart_StockOutGoodsBillTally(GuidLock text, bm text, ywy text, rq text, jwhCode text,
                                                          Remark text, UserName text, fdbs text default '',
                                                          mkbh text default 'A', out djbh_new text)
language plpgsql as $$
begin
    perform pg_advisory_xact_lock(hashtext('report ' || GuidLock));
    select m.djbh into djbh_new from SmartStockoutRegisterMaster m
    where m.GuidLock = SPSmart_StockOutGoodsBillTally.GuidLock limit 1;
    if found then
        return;
    end if;
    if not exists (select from temp_StockoutRegisterDetail t
                   where t.GuidLock = SPSmart_StockOutGoodsBillTally.GuidLock and t.bhshl > 0) then
        perform refuse(1, '没有报货数量大于零的商品，请先填写报货数量');
    end if;
    djbh_new := next_number('MDJ');
    insert into SmartStockoutRegisterMaster (djbh, is_zx, GuidLock, bm, ywy, rq, jwhCode, Remark, username, fdbs)
    values (djbh_new, '否', GuidLock, bm, ywy, rq, jwhCode, Remark, UserName, fdbs);
    delete from temp_StockoutRegisterDetail t where t.GuidLock = SPSmart_StockOutGoodsBillTally.GuidLock
      and coalesce(t.bhshl, 0) <= 0;
    perform copy_rows('temp_StockoutRegisterDetail', 'SmartStockoutRegisterDetail', 'GuidLock', GuidLock,
                      jsonb_build_object('djbh', djbh_new));
    delete from temp_StockoutRegisterDetail t where t.GuidLock = SPSmart_StockOutGoodsBillTally.GuidLock;
    delete from temp_StockoutRegisterMaster t where t.GuidLock = SPSmart_StockOutGoodsBillTally.GuidLock;
    perform drop_draft(GuidLock);
end $$;
