-- Books what a customer paid (yshye) or a supplier got (yfye); what comes back is negative. The book 预付款冲账 moves no
-- money, it uses up what was paid in advance.
create or replace function move_payment(owed text, book text, djbh text, dwbh text, amount numeric, zhy text default '',
                                        zph text default '', beizhu text default '') returns void
language plpgsql as $$
begin
    if exists (select from zhbuzl z where z.jsfsid = 'DJS00000110' and book in (z.jsfsid, z.jsfsbh)) then
        perform move_prepaid(case owed when 'yshye' then '销售预付款' else '采购预付款' end, dwbh, -amount);
    elsif owed = 'yshye' then
        perform move_money(book, djbh, amount, 0, dwbh, zhy, zph => zph, beizhu => beizhu);
    else
        perform move_money(book, djbh, 0, amount, dwbh, zhy, zph => zph, beizhu => beizhu);
    end if;
end $$;
