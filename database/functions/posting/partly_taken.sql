-- Whether later documents have taken something from a stored one, and something is still open.
create or replace function partly_taken(djbh text) returns boolean
language sql stable as $$
    select exists (select from taken_from(djbh) t where t.quantity > 0)
      and exists (select from open_lines(djbh) o where o.quantity > 0);
$$;
