-- An open bill goes on with a priced slip: what its head says of the customer, the sellers and the sums.
create or replace function take_slip_head(lshh text, slip tmp_pos_mast_hj) returns void
language sql as $$
    update tmp_pos_mast m
    set lshh_hj = slip.lshh, ysje = slip.ysje, sshje = slip.sshje, zhkje = slip.zhkje, moling = slip.moling,
        koul = slip.koul, copys = slip.copys, cardid = slip.cardid, CardCode = slip.CardCode, CardName = slip.CardName,
        jifen = slip.jifen, bm = slip.bm, hw = slip.hw, huowname = slip.huowname, xshyid = slip.xshyid,
        xshy = slip.xshy,
        xshy2 = coalesce(nullif(slip.xshy2, ''), m.xshy2), bzname = coalesce(nullif(slip.bzname, ''), m.bzname),
        yshname = slip.yshname, zhyysh = slip.zhyysh, chfdjbh = slip.chfdjbh, idcard = slip.idcard,
        idcardName = slip.idcardName, lxrdh = slip.lxrdh, msfx_TraceCode = slip.msfx_TraceCode
    where m.lshh = take_slip_head.lshh;
$$;
