-- The cashier opens a priced slip as a bill of his own till. It names the slip, which waits until the bill is paid.
create or replace function SBP_ls_huajia_jiesuan(
    lshh text, ktid text, fdbs text, ZhyID text, out djbh_new text, out lshh_new text)
language plpgsql as $$
declare
    slip constant tmp_pos_mast_hj := waiting_slip(lshh => lshh);
begin
    perform discard_till_bill(m.lshh) from tmp_pos_mast m
    where (m.lshh_hj, m.sktid, m.xiaoph_old) = (slip.lshh, upper(ktid), '') and not is_paid(m.lshh);
    select m.djbh, m.lshh into djbh_new, lshh_new from tmp_pos_mast m
    where (m.lshh_hj, m.sktid, m.xiaoph_old) = (slip.lshh, upper(ktid), '') and not is_paid(m.lshh);
    if found then -- the customer is paying by phone
        return;
    end if;
    select b.djbh, b.lshh into djbh_new, lshh_new from open_till_bill('810', 'XSL', ktid, fdbs) b;
    perform take_slip_head(lshh_new, slip);
    update tmp_pos_mast m
    set shkyid = SBP_ls_huajia_jiesuan.ZhyID, shky = staff_name(SBP_ls_huajia_jiesuan.ZhyID)
    where m.lshh = lshh_new;
    perform copy_rows('tmp_pos_mxls_hj', 'tmp_pos_mxls', 'xiaoph', slip.xiaoph,
                      jsonb_build_object('lshh', lshh_new, 'sktid', upper(ktid), 'xiaoph', ''));
    perform renew_till_lines(lshh_new);
end $$;
