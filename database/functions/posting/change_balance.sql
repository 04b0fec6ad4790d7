-- Changes what a partner owes (yshye) or is owed (yfye), and the book of it. A charge adds to the book, a settlement
-- takes from it.
create or replace function change_balance(side text, djbh text, dwbh text, charged numeric default 0,
                                          settled numeric default 0) returns void
language plpgsql as $$
begin
    if side = 'yshye' then
        update mchk d set yshye = coalesce(d.yshye, 0) + charged - settled where d.dwbh = change_balance.dwbh;
    else
        update mchk d set yfye = coalesce(d.yfye, 0) + charged - settled where d.dwbh = change_balance.dwbh;
    end if;
    if not found then
        perform refuse(2, format('没有内码为“%s”的往来单位，请重新选择单位', dwbh));
    end if;
    perform move_money(case side when 'yshye' then 'receivable' else 'payable' end, djbh, charged, settled, dwbh);
end $$;
