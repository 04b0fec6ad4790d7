-- The series of these numbers, which others know, go on behind the last of them. Only those that look like what this
-- shop gives now: it may have been a branch, or the head office, before.
create or replace function go_on_behind(numbers text[]) returns void
language plpgsql as $$
declare
    is_branch constant boolean := exists (select from Chain_Info_FenDian f
                                          where f.IsNo_BenDian = '是' and f.IsNo_ZongDian <> '是');
    last record;
begin
    for last in select left(n, 3) as series, max(n collate "C") as number
                from unnest(numbers) n where length(n) = 11 and (n !~ '\d{8}$') = is_branch group by 1 loop
        while next_number(last.series) collate "C" < last.number loop
        end loop;
    end loop;
end $$;
