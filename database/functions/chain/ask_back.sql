-- Asks the shop that a delivery has gone to whether these lines can be taken back. Answers the letter that asks; null
-- when there is nobody to ask.
create or replace function ask_back(djbh text, lines text[]) returns text
language plpgsql as $$
declare
    shop constant text := (select c.to_fdbs from cwk c
                           where c.djbh = ask_back.djbh and (rule_of(c.djbh)).movement = 'send');
    asked text;
begin
    if not is_elsewhere(shop) then
        return null;
    end if;
    perform lock_document(djbh);
    select l.id into asked from recalls(djbh) l
    where l.fault = '' and l.content ?& lines order by l.serial desc limit 1;
    if asked is null then
        insert into Chain_Letters (sender, receiver, kind, djbh, content) values (own_branch(), shop, 'recall', djbh,
                to_jsonb(lines)) returning id into asked;
    end if;
    return asked;
end $$;
