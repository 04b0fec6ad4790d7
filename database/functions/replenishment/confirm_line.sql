-- Quotes a line of the reports that are being confirmed. Two may confirm one report, each with work rows of their own.
create or replace function confirm_line(GuidLock text, RowGuid text) returns void
language plpgsql as $$
declare
    line SmartStockOutGoodsDetail;
begin
    select * into line from SmartStockOutGoodsDetail d
    where d.RowGuid = confirm_line.RowGuid and d.GuidLock = confirm_line.GuidLock;
    if not found then
        perform refuse(2, '这一行缺货明细已不存在，请重新提取缺货登记单');
    end if;
    perform quote_goods(line.djbh || ' ' || line.dj_sn, line.spid, line.bhshl, line.beizhu);
end $$;
