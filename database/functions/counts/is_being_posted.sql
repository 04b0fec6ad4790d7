-- Whether a count sheet is in the books in part, while the rest waits for another portion.
create or replace function is_being_posted(djbh text) returns boolean
language sql stable as $$
    select exists (select from looks l where l.djbh = is_being_posted.djbh and l.psshl is not null);
$$;
