-- Books what a customer paid (yshye) or a supplier got (yfye); what comes back is negative. The book 预付款冲账 moves no
-- money, it uses up what was paid in advance.
create or replace function move_payment(owed text, book text, djbh text, dwbh text, amount numeric, zhy text default '',
                                        zph text default '', beizhu text default '') returns void
language plpgsql as $$
declare
    account zhbuzl;
begin
    select * into account from zhbuzl z where book in (z.jsfsid, z.jsfsbh) order by z.jsfsid limit 1;
    if not found or not exists (select from usable_books u where u.jsfsid = account.jsfsid) then
        perform refuse(6, format('账簿“%s”不能收付款，请重新选择账簿', coalesce(account.jsfsmch, book)));
    end if;
    if account.kind <> 'prepaid' and not holds_money(account) then
        perform refuse(6, format('“%s”不是资金账簿，请重新选择账簿', account.jsfsmch));
    end if;
    if account.kind = 'prepaid' then
        perform move_prepaid(case owed when 'yshye' then '销售预付款' else '采购预付款' end, djbh, dwbh, -amount, account.jsfsbh,
                             beizhu => beizhu);
    elsif owed = 'yshye' then
        perform move_money(account.jsfsid, djbh, amount, 0, dwbh, zhy, zph => zph, beizhu => beizhu);
    else
        perform move_money(account.jsfsid, djbh, 0, amount, dwbh, zhy, zph => zph, beizhu => beizhu);
    end if;
end $$;
