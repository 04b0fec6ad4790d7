-- The series of these numbers, which others know, go on behind the last of them.
create or replace function go_on_behind(numbers text[]) returns void
language plpgsql as $$
declare
    last record;
begin
    for last in select left(n, 3) as series, max(n collate "C") as number from unnest(numbers) n where n <> '' group by 1 loop
        while next_number(last.series) collate "C" < last.number loop
        end loop;
    end loop;
end $$;
