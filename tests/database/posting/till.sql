-- A cashier at till LSA, doing what the till window does.
create function open_bill(djlx text default '810', djbs text default 'XSL') returns text
language sql as $$ select lshh_new from SBP_ls_rq_LoginInitializeBill(djlx, djbs, 'LSA', 'WWW') $$;

create function scan(bill text, code text, quantity numeric default 1) returns void
language plpgsql as $$
declare
    goods SPRetail_SelectInfo_row;
    lot SPRetail_SelectInfo_row;
    line integer := (select coalesce(max(plh), 0) + 1 from tmp_pos_mxls where lshh = bill);
    verdict record;
begin
    select * into strict goods from SPRetail_SelectInfo('spbh', code, fdbs => 'WWW');
    select * into lot from SPRetail_SelectInfo('pihao', '', goods.spid, fdbs => 'WWW') limit 1;
    select * into verdict from SBP_ls_dj_field_verify(bill, '810', 'XSL', 'LSA', 'WWW', 'A', 'shl', goods.spid, lot.GuidPiCi, line, quantity,
                                                      goods.lshj, goods.lshj, lot.hw, lot.pihao, '');
    if verdict.code = 1 then
        perform refuse(5, verdict.message);
    end if;
    insert into tmp_pos_mxls (lshh, plh, sktid, spid, spbh, spmch, shpgg, dw, shl, dj, lshj, shlv, is_tjsp, gsp_yshshx, jingd, hw, GuidPiCi, pihao, sxrq, chbdj)
    select bill, line, 'LSA', goods.spid, goods.spbh, goods.spmch, goods.shpgg, goods.dw, quantity, goods.lshj, goods.lshj, goods.shlv, goods.is_tjsp,
           goods.gsp_yshshx, goods.jingd, lot.hw, lot.GuidPiCi, lot.pihao, lot.sxrq,
           coalesce((select h.chbdj from hwsp h where (h.hw, h.spid) = (lot.hw, goods.spid)), 0);
    perform price_till_line(bill, line);
end $$;

-- The checkout: what isn't paid otherwise is paid in cash, to the tenth of a yuan.
create function pay(bill text, others jsonb default '{}', card text default '', rebate numeric default 0, at_once boolean default true) returns void
language plpgsql as $$
declare
    head tmp_pos_mast;
    total numeric := (select sum(sshje) from tmp_pos_mxls where lshh = bill);
    due numeric := round(total, 1) - rebate;
    member Base_Info_Card;
begin
    select * into member from Base_Info_Card where CardCode = card;
    update tmp_pos_jels j set shkje = coalesce((others ->> j.jsfsmch)::numeric, 0), sshje = coalesce((others ->> j.jsfsmch)::numeric, 0) where lshh = bill;
    update tmp_pos_jels j set shkje = due - t.paid, sshje = due - t.paid
    from (select sum(sshje) paid from tmp_pos_jels where lshh = bill) t where lshh = bill and jsfsid = 'DJS00000001';
    update tmp_pos_mast m
    set sshje = due, moling = total - round(total, 1), yhje = rebate, shky = '尹小满',
        cardid = coalesce(member.CardID, m.cardid), CardCode = coalesce(member.CardCode, m.CardCode), CardName = coalesce(member.CardName, m.CardName)
    where lshh = bill returning * into head;
    perform SBP_ls_rq_check(bill, 'LSA', head.djlx);
    if others ? '储值卡' then
        perform SPC_ZD_Update_Card_ChuZhi(head.djbh, card, -(others ->> '储值卡')::numeric, 0, '尹小满', '零售储值卡刷卡', 'WWW');
        perform SBP_ls_Card_ChongZhi(head.djbh, card, -(others ->> '储值卡')::numeric, 0, '尹小满', '零售储值卡刷卡', '是', 'WWW');
    end if;
    if others ? '积分兑现' then
        perform SBP_ls_JiFenDuiXian(member.CardID, 'LJF', 'WWW', 'A', (others ->> '积分兑现')::numeric * 100, (others ->> '积分兑现')::numeric, 100,
                                    '积分兑现', '尹小满', head.djbh);
    end if;
    perform SBP_ls_rq_submit(bill, 'LSA', head.djbh, head.djlx, '', 'WWW');
    if at_once then
        perform SBP_ls_rq_cjkc_new(head.djlx, bill, 'LSA', 'WWW');
    end if;
end $$;

create function book(name text) returns numeric
language sql as $$ select bqye from zhbuzl where jsfsmch = name $$;
create function stock(code text) returns numeric
language sql as $$ select kcshl from spkfjc join spkfk using (spid) where spbh = code $$;
