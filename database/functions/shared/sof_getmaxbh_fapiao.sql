-- The next invoice number.
create or replace function SOF_getmaxbh_fapiao(biaoshi text default 'FPH', addflag integer default 3, out maxbh text)
language plpgsql as $$
begin
    maxbh := next_number(coalesce(nullif(biaoshi, ''), 'FPH'));
end $$;
