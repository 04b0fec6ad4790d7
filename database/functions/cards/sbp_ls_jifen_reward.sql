-- Points are exchanged for gifts: the lines of the lock, all of one card. The lines stay for the window.
create or replace function SBP_ls_jifen_Reward(
    CardID text, GuidLock text, djbs text, fdbs text, mkbh text, Remark text, username text, out djbh_new text)
language plpgsql as $$
declare
    points numeric;
    changed text;
begin
    perform lock_for_posting('', cards => array[CardID]);
    select m.djbh into djbh_new from DAT_GiftExchangeMaster m where m.GuidLock = SBP_ls_jifen_Reward.GuidLock;
    if found then
        return;
    end if;
    if exists (select from tmp_GiftExchange t
               where t.GuidLock = SBP_ls_jifen_Reward.GuidLock and t.cardid <> SBP_ls_jifen_Reward.CardID) then
        perform refuse(6, '礼品明细里有其他会员卡的礼品，请清空后重新选择');
    end if;
    select string_agg(distinct t.GiftName, '、') into changed
    from tmp_GiftExchange t
    where t.GuidLock = SBP_ls_jifen_Reward.GuidLock
      and not exists (select from Base_Info_Gift g where g.GiftID = t.GiftID and g.beactive = '是'
                                                     and g.ExchangeJiFen = t.ExchangeJiFen and g.ExchangeJiFen > 0);
    if changed is not null then
        perform refuse(7, format('“%s”已删除、没有兑换积分或兑换积分已修改，请在礼品资料管理里核对，减少后重新添加', changed));
    end if;
    select sum(t.shl * t.ExchangeJiFen) into points from tmp_GiftExchange t
    where t.GuidLock = SBP_ls_jifen_Reward.GuidLock;
    if points is null or points <= 0 then
        perform refuse(1, '没有选择要兑换的礼品，请先添加礼品');
    end if;
    djbh_new := next_number(djbs);
    perform move_card(CardID, djbh_new, '兑换', jifen => -points, Remark => Remark, username => username, fdbs => fdbs);
    insert into DAT_GiftExchangeMaster (djbh, GuidLock, CardID, jifen, Remark, username, fdbs, CreateDateTime)
    values (djbh_new, GuidLock, CardID, points, Remark, username, fdbs, clock_timestamp());
    insert into DAT_GiftExchangeDetail (djbh, dj_sn, GiftID, GiftCode, GiftName, shl, ExchangeJiFen)
    select djbh_new, row_number() over (order by t.RowID), t.GiftID, t.GiftCode, t.GiftName, t.shl, t.ExchangeJiFen
    from tmp_GiftExchange t where t.GuidLock = SBP_ls_jifen_Reward.GuidLock;
end $$;
