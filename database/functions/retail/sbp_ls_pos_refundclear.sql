-- After a refund was paid out, the workstation's list is empty again.
create or replace function SBP_ls_pos_RefundClear(
    clientid text, lshh text, lshh_hj text, ktid text, fdbs text, mkbh text default 'A') returns void
language sql as $$
    delete from temp_posRefundmxls t where t.clientid = SBP_ls_pos_RefundClear.clientid;
$$;
