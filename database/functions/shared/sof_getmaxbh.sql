-- The next number of a series. Both values of addflag draw one.
create or replace function SOF_getmaxbh(biaoshi text, addflag integer default 3, out maxbh text)
language plpgsql as $$
begin
    maxbh := next_number(biaoshi);
end $$;
