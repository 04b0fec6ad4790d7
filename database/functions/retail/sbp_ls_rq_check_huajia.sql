-- Whether an open bill may be handed over as a priced slip.
create or replace function SBP_ls_rq_check_huajia(lshh text, ktid text, djlx text) returns void
language sql as $$
    select check_till_lines(lshh);
$$;
