-- The prefix and 8 digits. A branch has a database of its own: there the mark of the branch stands before 5 digits, so
-- that no other shop of the chain gives the same number.
create or replace function written_number(prefix text, serial bigint) returns text
language plpgsql as $$
declare
    mark text;
begin
    select f.fdbs into mark from Chain_Info_FenDian f where f.IsNo_BenDian = '是' and f.IsNo_ZongDian <> '是' limit 1;
    return upper(prefix) || coalesce(mark || branch_serial(serial, mark), lpad(serial::text, 8, '0'));
end $$;
