-- Before money moves outside, where nobody can take it back: how the bill is to be paid, and whether it can be posted.
create or replace function prepare_bill(lshh text, head jsonb, tenders jsonb) returns void
language plpgsql as $$
declare
    bill tmp_pos_mast;
begin
    perform write_payment(lshh, head, tenders);
    select * into bill from tmp_pos_mast m where m.lshh = prepare_bill.lshh;
    perform SBP_ls_rq_check(lshh => prepare_bill.lshh, ktid => bill.sktid, djlx => bill.djlx);
end $$;
