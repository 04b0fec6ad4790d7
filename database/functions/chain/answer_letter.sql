create or replace function answer_letter(letter Chain_Letters) returns void
language sql as $$
    insert into Chain_Letters (sender, receiver, kind, djbh, content)
    values (own_branch(), letter.sender, 'answer', letter.djbh,
            jsonb_build_object('letter', letter.id, 'fault', letter.fault));
$$;
