-- Where the open documents of a type keep their lines.
create or replace function work_table(rule S_BillPosting) returns text
language sql immutable as $$
    select quote_ident(lower('tmp_dj_' || rule.djbs || rule.djlx));
$$;
