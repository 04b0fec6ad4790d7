-- The next number of a series: the prefix, or the name of the series, and 8 digits. Never given twice, gaps are normal.
-- A branch has a database of its own. There the mark of the branch stands before 5 digits, so that no other shop of the
-- chain gives the same number.
create or replace function next_number(series text, prefix text default '') returns text
language plpgsql as $$
declare
    serial bigint;
    mark text;
begin
    if coalesce(trim(series), '') = '' then
        perform refuse(1, '没有说明取哪一种编号');
    end if;
    serial := nextval(number_series(series));
    select f.fdbs into mark from Chain_Info_FenDian f where f.IsNo_BenDian = '是' and f.IsNo_ZongDian <> '是' limit 1;
    return upper(coalesce(nullif(trim(prefix), ''), trim(series)))
    || coalesce(mark || branch_serial(serial, mark), lpad(serial::text, 8, '0'));
end $$;
