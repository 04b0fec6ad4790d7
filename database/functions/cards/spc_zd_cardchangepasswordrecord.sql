-- Changes a card's password, both given enciphered. Kept is who did it and when, never the password.
create or replace function SPC_ZD_CardChangePasswordRecord(
    CardCode text, NewPassword text, OldPassword text, username text, Remark text, fdbs text, mkbh text default 'A',
    CardID text default '') returns void
language plpgsql as $$
declare
    id constant text := card_id(CardCode, CardID);
    card Base_Info_Card;
begin
    select * into card from Base_Info_Card c where c.CardID = id for update;
    if card.mima = NewPassword then
        return;
    elsif coalesce(card.mima, '') <> coalesce(OldPassword, '') then
        perform refuse(6, format('会员卡 %s 的原密码不正确，请重新输入', card.CardCode));
    end if;
    update Base_Info_Card c set mima = NewPassword where c.CardID = card.CardID;
    insert into DAT_CardPasswordRecords (CardCode, Remark, username, fdbs, CreateDateTime)
    values (card.CardCode, Remark, username, fdbs, clock_timestamp());
    perform write_log(username, '储值卡修改密码', '修改会员卡 ' || card.CardCode || ' 的密码', fdbs);
end $$;
