-- The slip manager deletes a waiting slip. One that is gone already is no fault.
create or replace function SBP_ls_huajia_BillDelete(xiaoph text) returns void
language plpgsql as $$
begin
    if exists (select from tmp_pos_mast_hj m where m.xiaoph = SBP_ls_huajia_BillDelete.xiaoph) then
        perform remove_slip(xiaoph);
        perform write_log('', '零售划价单管理', '删除划价单 ' || xiaoph, own_branch());
    end if;
end $$;
