-- The last look before money moves. It holds the bill and its goods: a checkout that calls it inside its transaction
-- can't be overtaken by another till.
create or replace function SBP_ls_rq_check(lshh text, ktid text, djlx text) returns void
language plpgsql as $$
declare
    slip constant text := (select m.lshh_hj from tmp_pos_mast m where m.lshh = SBP_ls_rq_check.lshh);
begin
    perform lock_bill(lshh);
    if is_paid(lshh) then
        return;
    end if;
    if slip <> '' and not exists (select from tmp_pos_mast_hj s where s.lshh = slip) then
        perform refuse_slip('', slip);
    end if;
    perform check_till_lines(lshh);
    perform check_tenders(lshh);
end $$;
