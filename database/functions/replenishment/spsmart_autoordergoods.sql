-- Quotes every line of a warning that asks for something; those lines leave it.
create or replace function SPSmart_AutoOrderGoods(djbh text, username text, fdbs text default '',
                                                  mkbh text default 'A') returns void
language plpgsql as $$
begin
    perform quote_warned(d)
    from SmartStockUpDownWarnDetail d where d.djbh = SPSmart_AutoOrderGoods.djbh and d.bhshl > 0;
    delete from SmartStockUpDownWarnDetail d where d.djbh = SPSmart_AutoOrderGoods.djbh and d.bhshl > 0;
end $$;
