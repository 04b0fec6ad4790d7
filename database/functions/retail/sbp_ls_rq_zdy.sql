-- The shop's own step after each paid bill, for whoever wants one.
create or replace function SBP_ls_rq_zdy(
    lshh text, ktid text, djlx text, fdbs text default '', mkbh text default 'A') returns void
language sql as '';
