-- Remembers that the lines work: the server forgets it as soon as one is cut. Clients call it every minute.
create or replace function note_lines() returns void
language sql as $$
    insert into Chain_Lines (line, heard) select c.line, c.heard from chain_lines() c where c.is_up order by 1
    on conflict (line) do update set heard = excluded.heard where excluded.heard > Chain_Lines.heard + interval '30 seconds';
$$;
