-- After a slip was paid: its work bill goes, and the slip, should it still be there.
create or replace function SBP_ls_huajia_jiesuan_clear(lshh text, lshh_hj text, ktid text) returns void
language sql as $$
    select discard_till_bill(lshh);
    select remove_slip(s.xiaoph) from tmp_pos_mast_hj s where s.lshh = lshh_hj;
$$;
