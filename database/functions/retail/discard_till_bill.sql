-- Removes the work rows of a bill, paid or not; but not when money has moved outside for it, or may have,
-- and not while somebody is paying it.
create or replace function discard_till_bill(lshh text) returns void
language plpgsql as $$
begin
    perform from tmp_pos_mast m where m.lshh = discard_till_bill.lshh for update skip locked;
    if not found then
        return;
    end if;
    if (mobile_order(lshh)).order_sn is not null and not is_paid(lshh) then
        return;
    end if;
    delete from tmp_pos_mxls l where l.lshh = discard_till_bill.lshh;
    delete from tmp_pos_jels j where j.lshh = discard_till_bill.lshh;
    delete from tmp_pos_mast m where m.lshh = discard_till_bill.lshh;
end $$;
