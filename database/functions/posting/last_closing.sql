-- The number of the last month closing, empty before the first.
create or replace function last_closing() returns text
language plpgsql stable as $$
begin
    return coalesce((select m.maxbh from maxbh m where m.biaoshi = 'JZH'), '');
end $$;
