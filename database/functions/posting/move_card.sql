-- The only writer of card money, points and totals, and of the book 储值卡. lx is 充值, 消费, 积分, 兑现, 兑换 or 调整.
-- A movement counts once for a card, number and kind: false when it was booked before.
-- ljxfe is what the customer spent on the bill; jfdxje what points were worth in money.
create or replace function move_card(CardID text, djbh text, lx text, CashMoney numeric default 0,
                                     GiveMoney numeric default 0, jifen numeric default 0, Remark text default '',
                                     username text default '', fdbs text default '',
                                     ljxfe numeric default 0, jfdxje numeric default 0,
                                     call_id text default '') returns boolean
language plpgsql as $$
declare
    card Base_Info_Card;
    booked DAT_CardRecords;
    money constant numeric := coalesce(move_card.CashMoney, 0) + coalesce(move_card.GiveMoney, 0);
    points constant numeric := coalesce(move_card.jifen, 0);
begin
    select * into card from Base_Info_Card c where c.CardID = move_card.CardID for update;
    if not found then
        perform refuse(2, '没有这张会员卡，请重新刷卡');
    elsif (CashMoney, GiveMoney, jifen) is distinct from (round(CashMoney, 2), round(GiveMoney, 2), round(jifen, 2)) then
        perform refuse(1, '金额和积分最多两位小数，请重新填写');
    end if;
    select * into booked from DAT_CardRecords r
    where r.CardID = move_card.CardID and r.djbh = move_card.djbh and r.lx = move_card.lx;
    if found then
        if (booked.CashMoney + booked.GiveMoney, booked.jifen) is distinct from (money, points) then
            perform refuse(3, format('单据 %s 已经在会员卡 %s 上记过另一笔金额，请重新开单', djbh, card.CardCode));
        end if;
        return false;
    end if;
    -- A lost card neither pays nor is loaded. What comes of a sale that goes back finds it all the same: it would be cash.
    if not (lx = '积分' or lx in ('消费', '兑现') and money + points > 0)
        and not exists (select from usable_cards u where u.CardID = card.CardID) then
        perform refuse(6, format('会员卡 %s 已停用或挂失，不能使用', card.CardCode));
    end if;
    if money < 0 and card.ye + money < 0 then
        perform refuse(5, format(case lx when '充值' then '会员卡 %s 余额 %s 元，不能减少 %s 元，请核对金额'
                                         else '会员卡 %s 余额 %s 元，不够支付 %s 元，请充值或换一种付款方式' end,
                                 card.CardCode, card.ye, -money));
    end if;
    if lx = '充值' and CashMoney < 0 and -CashMoney > card_cash(card.CardID) then
        perform refuse(5, format('会员卡 %s 上顾客自己付的还有 %s 元，赠送的金额不能退成现金', card.CardCode, card_cash(card.CardID)));
    end if;
    if points < 0 and card.jifen + points < 0 and lx <> '积分' then
        perform refuse(5, format('会员卡 %s 有 %s 积分，不够扣减 %s 积分', card.CardCode, card.jifen, -points));
    end if;
    insert into DAT_CardRecords (CardID, djbh, lx, CashMoney, GiveMoney, jifen, jfdxje, call_id, Remark, username, fdbs,
                                 CreateDateTime)
    values (CardID, djbh, lx, coalesce(CashMoney, 0), coalesce(GiveMoney, 0), points, jfdxje, call_id, Remark, username,
            fdbs, clock_timestamp());
    update Base_Info_Card c
    set ye = c.ye + money,
        jifen = c.jifen + points,
        ljczje = c.ljczje + case when lx = '充值' then money else 0 end,
        ljCashMoney = c.ljCashMoney + case when lx = '充值' then coalesce(move_card.CashMoney, 0) else 0 end,
        ljGiveMoney = c.ljGiveMoney + case when lx = '充值' then coalesce(move_card.GiveMoney, 0) else 0 end,
        ljxfe = c.ljxfe + coalesce(move_card.ljxfe, 0),
        ljjf = c.ljjf + case when lx = '积分' then points else 0 end,
        BenDianJiFen = c.BenDianJiFen + points
    where c.CardID = move_card.CardID;
    perform move_money('card', djbh, greatest(money, 0), greatest(-money, 0), zhy => '会员卡 ' || card.CardCode);
    return true;
end $$;
