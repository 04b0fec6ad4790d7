-- The next number of a series. The database knows its own branch, whichever the caller names. It reads the number under
-- either name.
create or replace function SOF_getmaxbh_fdbs(fdbs text, biaoshi text, addflag integer default 3, mkbh text default 'A',
                                             out maxbh text, out MaxCode text)
language plpgsql as $$
begin
    maxbh := next_number(biaoshi);
    MaxCode := maxbh;
end $$;
