-- The priced slip that a bill settles is done with. Of two cashiers who took it, the second finds it gone.
create or replace function close_slip(xiaoph text, lshh text) returns void
language plpgsql as $$
declare
    slip tmp_pos_mast_hj;
begin
    if xiaoph <> '' or lshh <> '' then
        slip := waiting_slip(xiaoph, lshh);
        perform remove_slip(slip.xiaoph);
    end if;
end $$;
