-- Does what a letter of another shop says. Answers why it can't be done, in words for both shops, or an empty text.
create or replace function deal_with(letter Chain_Letters) returns text
language plpgsql as $$
begin
    if letter.kind = 'recall' then
        perform give_back(letter.djbh, array(select jsonb_array_elements_text(letter.content)));
    elsif not is_outdated(letter) then
        perform take_document(letter.djbh, letter.content);
    end if;
    return '';
exception
    when transaction_rollback or lock_not_available or insufficient_resources then
        raise;      -- the server tries again by itself
    when sqlstate 'RF001' then
        return sqlerrm;
    when others then
        raise warning 'letter % about %: %', letter.id, letter.djbh, sqlerrm;
        return format('%s存不下这张单据，请联系管理员（%s）', shop_label(own_branch()), sqlerrm);
end $$;
