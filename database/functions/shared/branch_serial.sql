-- Five digits; after 99999, and behind a mark that looks like the head office's digits, letters and digits from A0000
-- on.
create or replace function branch_serial(serial bigint, mark text) returns text
language plpgsql immutable as $$
declare
    rest bigint := serial + 10 * 36 ^ 4 - case when mark ~ '[^0-9]' then 100000 else 0 end;
    letters text := '';
begin
    if serial < 100000 and mark ~ '[^0-9]' then
        return lpad(serial::text, 5, '0');
    end if;
    while rest > 0 loop
        letters := substr('0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZ', (rest % 36)::integer + 1, 1) || letters;
        rest := rest / 36;
    end loop;
    return letters;
end $$;
