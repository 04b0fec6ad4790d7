-- What cards pay for an open bill, as its tenders say. A customer who shows no other card is known by the first of
-- them.
create or replace function charge_cards(lshh text, username text, mkbh text) returns void
language plpgsql as $$
declare
    tender record;
begin
    for tender in select j.sshje, j.jifen, z.kind, c.CardID, c.CardCode, c.CardName, m.djbh, m.fdbs
                  from tmp_pos_jels j join tmp_pos_mast m on m.lshh = j.lshh join zhbuzl z on z.jsfsid = j.jsfsid
                  join Base_Info_Card c on c.CardID = j.cardid
                  where j.lshh = charge_cards.lshh and j.sshje <> 0 order by j.RowID loop
        update tmp_pos_mast m set (cardid, CardCode, CardName) = (tender.CardID, tender.CardCode, tender.CardName)
        where m.lshh = charge_cards.lshh and m.cardid = '';
        if tender.kind = 'points' then
            perform SBP_ls_JiFenDuiXian(
                CardID => tender.CardID, djbs => 'LJF', fdbs => tender.fdbs, mkbh => charge_cards.mkbh,
                dx_jifen => tender.jifen, jfdxje => tender.sshje, dx_koul => tender.jifen / tender.sshje,
                Remark => '积分兑现', username => charge_cards.username, call_id => tender.djbh);
        else
            perform SPC_ZD_Update_Card_ChuZhi(
                djbh => tender.djbh, CardCode => tender.CardCode, CashMoney => -tender.sshje, GiveMoney => 0,
                username => charge_cards.username, Remark => '零售储值卡刷卡', fdbs => tender.fdbs, mkbh => charge_cards.mkbh,
                CardID => tender.CardID);
            perform SBP_ls_Card_ChongZhi(
                djbh => tender.djbh, CardCode => tender.CardCode, CashMoney => -tender.sshje, GiveMoney => 0,
                username => charge_cards.username, Remark => '零售储值卡刷卡', IsNo_ZongDian => '是', fdbs => tender.fdbs,
                mkbh => charge_cards.mkbh, CardID => tender.CardID);
        end if;
    end loop;
end $$;
