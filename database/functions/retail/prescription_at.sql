-- Where a prescription is being sold: at a till, or on a bill put aside. Null: nowhere.
create or replace function prescription_at(djbh text) returns text
language sql stable as $$
    select '款台 ' || m.sktid from tmp_pos_mast m
    -- later nobody sits there any more
    where m.chfdjbh = prescription_at.djbh and m.rq = day_in(0)
    union all
    select '挂账单 ' || m.gzdjbh from gz_pos_mast m where m.chfdjbh = prescription_at.djbh
    limit 1
$$;
