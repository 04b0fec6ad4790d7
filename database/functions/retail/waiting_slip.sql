-- The priced slip of this number or serial, if it may still be taken. Whoever changes it holds it until he is done.
create or replace function waiting_slip(xiaoph text default '', lshh text default '') returns tmp_pos_mast_hj
language plpgsql as $$
declare
    slip tmp_pos_mast_hj;
begin
    select * into slip from tmp_pos_mast_hj s
    where s.xiaoph = waiting_slip.xiaoph or (s.lshh = waiting_slip.lshh and waiting_slip.lshh <> '') for update;
    if not found then
        perform refuse_slip(xiaoph, lshh);
    elsif slip.is_zx = '停' then
        perform refuse(6, format('划价单 %s 已停用，请先在“零售划价单管理”里恢复', slip.xiaoph));
    end if;
    return slip;
end $$;
