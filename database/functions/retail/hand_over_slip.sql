-- An open bill becomes a priced slip, whole or not at all, and answers its number. Again: it keeps that.
create or replace function hand_over_slip(lshh text, head jsonb, mkbh text default 'A') returns text
language plpgsql as $$
declare
    bill tmp_pos_mast;
begin
    perform write_payment(lshh, head, '[]');
    select * into bill from tmp_pos_mast m where m.lshh = hand_over_slip.lshh;
    perform SBP_ls_rq_check_huajia(lshh => hand_over_slip.lshh, ktid => bill.sktid, djlx => bill.djlx);
    perform close_prescription(lshh);
    perform SBP_ls_rq_huajia(lshh => bill.lshh, ktid => bill.sktid, djbh => bill.djbh, xiaoph_old => bill.xiaoph_old,
                             fdbs => bill.fdbs, mkbh => hand_over_slip.mkbh);
    return (select m.xiaoph from tmp_pos_mast m where m.lshh = hand_over_slip.lshh);
end $$;
