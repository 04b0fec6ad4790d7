-- The first bill of a screen. Two screens of a workstation share a till, so it never takes up one that is there.
create or replace function SBP_ls_rq_LoginInitializeBill(
    djlx text, djbs text, ktid text, fdbs text, mkbh text default 'A', out djbh_new text, out lshh_new text)
language plpgsql as $$
begin
    select b.djbh, b.lshh into djbh_new, lshh_new from open_till_bill(djlx, djbs, ktid, fdbs) b;
end $$;
