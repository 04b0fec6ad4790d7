-- A bill is paid: all that the sale books, or nothing of it. What isn't said of its payment is as it was prepared.
-- Again, after a lost answer: it waits for the first try, and a bill that is in the books stays as it is.
create or replace function pay_bill(
    lshh text, head jsonb default '{}', tenders jsonb default '[]', username text default '',
    mkbh text default 'A') returns void
language plpgsql as $$
declare
    bill tmp_pos_mast;
begin
    perform from tmp_pos_mast m where m.lshh = pay_bill.lshh for update;
    if is_paid(lshh) then
        return;
    end if;
    perform write_payment(lshh, head, tenders);
    select * into bill from tmp_pos_mast m where m.lshh = pay_bill.lshh;
    perform SBP_ls_rq_check(lshh => pay_bill.lshh, ktid => bill.sktid, djlx => bill.djlx); -- locks all that follows
    perform charge_cards(lshh, username, mkbh);
    perform SBP_ls_ChaiLing_ShouKuan(djlx => bill.djlx, lshh => bill.lshh, ktid => bill.sktid, fdbs => bill.fdbs,
                                     mkbh => pay_bill.mkbh);
    perform close_prescription(lshh);
    perform SBP_ls_rq_submit(lshh => bill.lshh, ktid => bill.sktid, djbh => bill.djbh, djlx => bill.djlx,
                             xiaoph_old => bill.xiaoph_old, fdbs => bill.fdbs, mkbh => pay_bill.mkbh);
    if setting('零售控制', '零售收款后直接减库存', '是') = '是' then
        perform SBP_ls_rq_cjkc_new(djlx => bill.djlx, lshh_id => bill.lshh, ktid => bill.sktid, fdbs => bill.fdbs,
                                   mkbh => pay_bill.mkbh);
    end if;
    if setting('零售控制', '零售收款后执行存储过程SBP_ls_rq_zdy', '否') = '是' then
        perform SBP_ls_rq_zdy(lshh => bill.lshh, ktid => bill.sktid, djlx => bill.djlx, fdbs => bill.fdbs,
                              mkbh => pay_bill.mkbh);
    end if;
end $$;
