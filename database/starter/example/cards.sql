-- Members with their cards.
create temp table new_card (
    CardCode text, CardName text, zjm text, PhoneNumber text, SexID text, birthday text, MemberLevel text, koul numeric,
    jifen numeric, cash numeric, gift numeric);
\copy new_card from 'cards.tsv' with (format csv, delimiter E'\t', header, quote E'\b', null '\N')

insert into Base_Info_Card (
    CardID, CardCode, CardName, zjm, PhoneNumber, SexID, birthday, MemberLevel, koul, CardType, xshy, fdbs, GuidLock,
    FlfaID)
select key, CardCode, CardName, zjm, PhoneNumber, SexID, birthday, MemberLevel, koul,
       case left(CardCode, 1) when '6' then '积分卡' when '7' then '储值卡' else '折扣卡' end, '尹小满', 'WWW', key,
       coalesce(c.ID, '')
from (select 'CID' || lpad(row_number() over (order by CardCode)::text, 8, '0') as key, * from new_card) n
left join S_Info_Flfamx c on (c.FlfaCode, c.FlCode) = ('Base_Info_Card', left(CardCode, 1));

-- What the cards held when the shop began; no till has taken it.
do $$
declare
    card record;
begin
    for card in select c.CardID, n.*, row_number() over (order by n.CardCode) as place
                from new_card n join Base_Info_Card c using (CardCode) order by n.CardCode loop
        if card.cash > 0 then
            perform move_card(card.CardID, 'LCZ' || lpad(card.place::text, 8, '0'), '充值', card.cash, card.gift,
                              Remark => '期初储值', username => '系统管理员', fdbs => 'WWW');
        end if;
        if card.jifen > 0 then
            perform move_card(card.CardID, 'LJF' || lpad(card.place::text, 8, '0'), '调整', jifen => card.jifen,
                              Remark => '期初积分', username => '系统管理员', fdbs => 'WWW');
        end if;
    end loop;
end $$;

create temp table new_gift (GiftCode text, GiftName text, zjm text, dw text, ExchangeJiFen numeric);
\copy new_gift from 'gifts.tsv' with (format csv, delimiter E'\t', header, quote E'\b', null '\N')
insert into Base_Info_Gift (GiftID, GiftCode, GiftName, zjm, dw, ExchangeJiFen, fdbs, GuidLock)
select 'LPI00000' || right(GiftCode, 3), GiftCode, GiftName, zjm, dw, ExchangeJiFen, 'WWW',
       'LPI00000' || right(GiftCode, 3) from new_gift;

drop table new_card, new_gift;
