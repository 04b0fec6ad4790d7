-- The priced slip that a bill settles is done with. Of two cashiers who took it, the second finds it gone.
create or replace function close_slip(xiaoph text, lshh text) returns void
language plpgsql as $$
declare
    slip text;
begin
    if xiaoph = '' and lshh = '' then
        return;
    end if;
    select s.xiaoph into slip from tmp_pos_mast_hj s
    where s.xiaoph = close_slip.xiaoph or (s.lshh = close_slip.lshh and close_slip.lshh <> '') for update;
    if not found then
        perform refuse_slip(xiaoph, lshh);
    end if;
    perform remove_slip(slip);
end $$;
