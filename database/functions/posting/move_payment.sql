-- Books what a customer paid (yshye) or a supplier got (yfye); what comes back is negative. The book 预付款冲账 moves no
-- money, it uses up what was paid in advance. payment_book says which book may be chosen.
create or replace function move_payment(owed text, book text, djbh text, dwbh text, amount numeric, zhy text default '',
                                        zph text default '', beizhu text default '') returns void
language plpgsql as $$
declare
    account zhbuzl;
begin
    select * into account from zhbuzl z where z.jsfsid = book;
    if account.kind = 'prepaid' then
        perform move_prepaid(case owed when 'yshye' then '销售预付款' else '采购预付款' end, djbh, dwbh, -amount, account.jsfsbh,
                             beizhu => beizhu, zhy => zhy, zph => zph);
    elsif owed = 'yshye' then
        perform move_money(account.jsfsid, djbh, amount, 0, dwbh, zhy, zph => zph, beizhu => beizhu);
    else
        perform move_money(account.jsfsid, djbh, 0, amount, dwbh, zhy, zph => zph, beizhu => beizhu);
    end if;
end $$;
