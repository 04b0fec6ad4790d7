-- Whether a newer letter to the same shop says how the document stands by now.
create or replace function is_outdated(letter Chain_Letters) returns boolean
language sql stable as $$
    select exists (select from Chain_Letters l
                   where l.djbh = letter.djbh and l.serial > letter.serial
                     and (l.sender, l.receiver, l.kind) = (letter.sender, letter.receiver, letter.kind));
$$;
