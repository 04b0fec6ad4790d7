-- The next number of a series: the prefix, or the name of the series, and 8 digits. Never given twice, gaps are normal.
create or replace function next_number(series text, prefix text default '') returns text
language plpgsql as $$
begin
    if coalesce(trim(series), '') = '' then
        perform refuse(1, '没有说明取哪一种编号');
    end if;
    return written_number(coalesce(nullif(trim(prefix), ''), trim(series)), nextval(number_series(series)));
end $$;
