-- After a refund was paid out, its sale isn't on the workstation's list any more.
create or replace function SBP_ls_pos_RefundClear(
    clientid text, lshh text, lshh_hj text, ktid text, fdbs text, mkbh text default 'A') returns void
language sql as $$
    delete from temp_posRefundmxls t
    where t.clientid = SBP_ls_pos_RefundClear.clientid
      and t.xiaoph in (select l.sale_xiaoph from sold_lines l where l.lshh = SBP_ls_pos_RefundClear.lshh);
$$;
