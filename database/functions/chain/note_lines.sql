-- Remembers that the lines work: the server forgets it as soon as one is cut. Clients call it every minute.
create or replace function note_lines() returns void
language sql as $$
    update Chain_Lines l set heard = c.heard
    from chain_lines() c where c.fdbs = l.line and c.is_up
      and c.heard > coalesce(l.heard, '-infinity') + interval '30 seconds';
$$;
