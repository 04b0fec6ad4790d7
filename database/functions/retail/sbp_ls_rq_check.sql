-- The last look before money moves. It writes nothing but holds the bill and its goods: a checkout that calls it inside
-- its transaction can't be overtaken by another till.
create or replace function SBP_ls_rq_check(lshh text, ktid text, djlx text) returns void
language plpgsql as $$
begin
    perform lock_bill(lshh);
    if not is_paid(lshh) then
        perform check_till_lines(lshh);
        perform check_tenders(lshh);
    end if;
end $$;
