-- Removes the work rows of a bill, paid or not.
create or replace function discard_till_bill(lshh text) returns void
language sql as $$
    delete from tmp_pos_mxls l where l.lshh = discard_till_bill.lshh;
    delete from tmp_pos_jels j where j.lshh = discard_till_bill.lshh;
    delete from tmp_pos_mast m where m.lshh = discard_till_bill.lshh;
$$;
