-- The goods of a submitted bill leave the stock.
create or replace function SBP_ls_rq_cjkc_new(
    djlx text, lshh_id text, ktid text, fdbs text, mkbh text default 'A') returns void
language sql as $$
    select post_bill(lshh_id);
$$;
