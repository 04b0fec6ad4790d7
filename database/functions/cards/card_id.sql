-- The card that is meant, or else the one with this number. One in use wins over deleted ones.
create or replace function card_id(CardCode text, CardID text default '') returns text
language plpgsql stable as $$
declare
    id text;
begin
    if CardID <> '' then
        return CardID;
    end if;
    select c.CardID into id from Base_Info_Card c where c.CardCode = upper(trim(card_id.CardCode))
    order by c.beactive = '是' desc limit 1;
    if id is null then
        perform refuse(2, format('没有卡号为 %s 的会员卡，请重新刷卡', card_id.CardCode));
    end if;
    return id;
end $$;
