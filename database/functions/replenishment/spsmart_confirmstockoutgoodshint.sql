-- The user said yes: quotes the line all the same.
create or replace function SPSmart_ConfirmStockOutGoodsHint(GuidLock text, RowGuid text, spid text, username text,
                                                            IsNo_BaoHuo text default '是', fdbs text default '',
                                                            mkbh text default 'A') returns void
language plpgsql as $$
begin
    if IsNo_BaoHuo = '是' then
        perform confirm_line(GuidLock, RowGuid);
    end if;
end $$;
