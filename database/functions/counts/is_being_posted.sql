-- Whether differences of a count sheet are in the books already, while the rest waits for another portion.
create or replace function is_being_posted(djbh text) returns boolean
language sql stable as $$
    select exists (select from splsk s where s.djbh = is_being_posted.djbh);
$$;
