-- Confirms one line. 666666 asks, with strresult, whether to order what is on the list or on its way already.
create or replace function SPSmart_ConfirmStockOutGoods(GuidLock text, RowGuid text, spid text, username text,
                                                        fdbs text default '', mkbh text default 'A', out "return" text,
                                                        out strresult text)
language plpgsql as $$
declare
    quoted SmartQuoteGoodsSumList;
begin
    "return" := '0';
    strresult := 'OK';
    if exists (select from SmartStockOutGoodsDetail d join S_FunctionCalls c on c.call_id = d.djbh || ' ' || d.dj_sn
               where d.RowGuid = SPSmart_ConfirmStockOutGoods.RowGuid) then
        return;
    end if;
    select * into quoted from SmartQuoteGoodsSumList q
    where q.spid = SPSmart_ConfirmStockOutGoods.spid and q.OrderGoodsState <> '3已入库' order by q.OrderGoodsState limit 1;
    if found then
        "return" := '666666';
        strresult := format('%s已在报货清单中（%s，数量 %s），是否仍要报货？', goods_label(spid), substr(quoted.OrderGoodsState, 2),
                            trim_scale(quoted.bhshl));
        return;
    end if;
    perform confirm_line(GuidLock, RowGuid);
end $$;
