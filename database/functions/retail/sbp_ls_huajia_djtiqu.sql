-- A priced slip is taken into the open bill, to pay or to change it. It goes on waiting until that bill is stored.
create or replace function SBP_ls_huajia_djtiqu(
    djlx text, djbs text, lshh text, ktid text, djbh text, xiaoph text, fdbs text, mkbh text default 'A') returns void
language plpgsql as $$
declare
    slip constant tmp_pos_mast_hj := waiting_slip(xiaoph => xiaoph);
begin
    if (mobile_order(lshh)).order_sn is not null then -- it pays for the goods that are here
        perform refuse(4, '这张小票有一笔移动支付还没有结清，暂时不能提取划价单');
    end if;
    delete from tmp_pos_mxls l where l.lshh = SBP_ls_huajia_djtiqu.lshh;
    perform copy_rows('tmp_pos_mxls_hj', 'tmp_pos_mxls', 'xiaoph', xiaoph,
                      jsonb_build_object('lshh', lshh, 'sktid', ktid));
    perform number_till_lines(lshh);
    perform renew_till_lines(lshh);
    perform take_slip_head(lshh, slip);
    update tmp_pos_mast m set (xiaoph, xiaoph_old) = (slip.xiaoph, slip.xiaoph)
    where m.lshh = SBP_ls_huajia_djtiqu.lshh;
end $$;
