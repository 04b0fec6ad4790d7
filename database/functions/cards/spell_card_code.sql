-- A card's number is written in capitals, however it was typed: so it is found by either.
create or replace function spell_card_code() returns trigger
language plpgsql as $$
begin
    new.CardCode := upper(trim(new.CardCode));
    return new;
end $$;

create or replace trigger spell_card_code before insert or update of CardCode on Base_Info_Card
for each row execute function spell_card_code();
