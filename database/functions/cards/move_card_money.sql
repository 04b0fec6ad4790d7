-- Money onto or off a card: the part of a retail bill that it pays, else a top-up, whose cash goes into the till.
create or replace function move_card_money(
    djbh text, CardCode text, CashMoney numeric, GiveMoney numeric, username text, Remark text, fdbs text,
    CardID text default '') returns void
language plpgsql as $$
declare
    card constant text := card_id(CardCode, CardID);
    pays constant boolean := exists (select from tmp_pos_mast m where m.djbh = move_card_money.djbh)
                          or exists (select from pos_mast m where m.djbh = move_card_money.djbh)
                          or exists (select from retmast m where m.djbh = move_card_money.djbh);
begin
    if coalesce(djbh, '') = '' then
        perform refuse(1, '单据编号不能为空，请重新开单');
    elsif coalesce(CashMoney, 0) = 0 and coalesce(GiveMoney, 0) = 0 then
        perform refuse(1, '储值卡金额不能为零，请重新填写');
    elsif CashMoney < 0 and GiveMoney > 0 then -- the customer would get money that the card doesn't lose
        perform refuse(1, '退还现金时不能同时赠送金额，请重新填写');
    end if;
    perform lock_bill(djbh, array[card]);
    if move_card(card, djbh, case when pays then '消费' else '充值' end, CashMoney, GiveMoney,
                 Remark => Remark, username => username, fdbs => fdbs) and not pays then
        perform take_cash(djbh, CashMoney, '储值卡充值', username);
    end if;
end $$;
