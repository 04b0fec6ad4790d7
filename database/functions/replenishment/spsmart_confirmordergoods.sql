-- Quotes one line of a warning. 666666 = done, with a notice that the goods was on the list before.
create or replace function SPSmart_ConfirmOrderGoods(RowGuid text, spid text, username text, fdbs text default '',
                                                     mkbh text default 'A', out "return" text, out strresult text)
language plpgsql as $$
declare
    line SmartStockUpDownWarnDetail;
begin
    "return" := '0';
    strresult := 'OK';
    select * into line from SmartStockUpDownWarnDetail d where d.RowGuid = SPSmart_ConfirmOrderGoods.RowGuid;
    if not found then
        perform refuse(2, goods_label(spid) || '已不在这张预警单里，请重新选择');
    end if;
    if quote_warned(line) then
        "return" := '666666';
        strresult := format('%s已经报货或订货，现在共 %s', goods_label(line.spid), trim_scale(quoted_quantity(line.spid)));
    end if;
end $$;
