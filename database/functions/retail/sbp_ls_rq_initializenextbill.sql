-- The next customer: the bill before is no longer needed on the screen.
create or replace function SBP_ls_rq_InitializeNextBill(
    djlx text, djbs text, lshh text, ktid text, djbh text, fdbs text, mkbh text default 'A', out djbh_new text,
    out lshh_new text)
language plpgsql as $$
begin
    perform discard_till_bill(lshh);
    select b.djbh, b.lshh into djbh_new, lshh_new from open_till_bill(djlx, djbs, ktid, fdbs) b;
end $$;
