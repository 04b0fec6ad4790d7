-- A priced slip is taken into the open bill, to pay or to change it. It goes on waiting until that bill is stored.
create or replace function SBP_ls_huajia_djtiqu(
    djlx text, djbs text, lshh text, ktid text, djbh text, xiaoph text, fdbs text, mkbh text default 'A') returns void
language plpgsql as $$
begin
    perform waiting_slip(xiaoph => xiaoph);
    delete from tmp_pos_mxls l where l.lshh = SBP_ls_huajia_djtiqu.lshh;
    perform copy_rows('tmp_pos_mxls_hj', 'tmp_pos_mxls', 'xiaoph', xiaoph, jsonb_build_object('lshh', lshh, 'sktid', ktid));
    perform number_till_lines(lshh);
    update tmp_pos_mast m set copys = s.copys, xiaoph_old = s.xiaoph from tmp_pos_mast_hj s
    where m.lshh = SBP_ls_huajia_djtiqu.lshh and s.xiaoph = SBP_ls_huajia_djtiqu.xiaoph;
end $$;
