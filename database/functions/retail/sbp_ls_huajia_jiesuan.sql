-- The cashier opens a priced slip as a bill of his own till. It names the slip, which waits until the bill is paid.
create or replace function SBP_ls_huajia_jiesuan(
    lshh text, ktid text, fdbs text, ZhyID text, out djbh_new text, out lshh_new text)
language plpgsql as $$
declare
    slip constant tmp_pos_mast_hj := waiting_slip(lshh => lshh);
begin
    perform discard_till_bill(m.lshh) from tmp_pos_mast m
    where (m.lshh_hj, m.sktid) = (slip.lshh, upper(ktid)) and not is_paid(m.lshh);
    select m.djbh, m.lshh into djbh_new, lshh_new from tmp_pos_mast m
    where (m.lshh_hj, m.sktid) = (slip.lshh, upper(ktid)) and not is_paid(m.lshh);
    if found then -- the customer is paying by phone
        return;
    end if;
    select b.djbh, b.lshh into djbh_new, lshh_new from open_till_bill('810', 'XSL', ktid, fdbs) b;
    update tmp_pos_mast m
    set lshh_hj = slip.lshh, ysje = slip.ysje, sshje = slip.sshje, zhkje = slip.zhkje, moling = slip.moling, koul = slip.koul,
        copys = slip.copys, cardid = slip.cardid, CardCode = slip.CardCode, CardName = slip.CardName, jifen = slip.jifen,
        bm = slip.bm, hw = slip.hw, huowname = slip.huowname, xshyid = slip.xshyid, xshy = slip.xshy, xshy2 = slip.xshy2,
        bzname = slip.bzname, yshname = slip.yshname, zhyysh = slip.zhyysh, chfdjbh = slip.chfdjbh, idcard = slip.idcard,
        idcardName = slip.idcardName, lxrdh = slip.lxrdh, msfx_TraceCode = slip.msfx_TraceCode,
        shkyid = SBP_ls_huajia_jiesuan.ZhyID, shky = staff_name(SBP_ls_huajia_jiesuan.ZhyID)
    where m.lshh = lshh_new;
    perform copy_rows('tmp_pos_mxls_hj', 'tmp_pos_mxls', 'xiaoph', slip.xiaoph,
                      jsonb_build_object('lshh', lshh_new, 'sktid', upper(ktid), 'xiaoph', ''));
end $$;
