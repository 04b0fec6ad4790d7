-- The quantity of a stored line, whichever column its table keeps it in.
create or replace function line_quantity(line jsonb) returns numeric
language sql immutable as $$
    select case when line ? 'bhshl' then line_number(line, 'bhshl')
                else line_number(line, 'shl') + line_number(line, 'diaorsl') + line_number(line, 'diaocsl')
                   + line_number(line, 'baosshl') + line_number(line, 'baoyshl') end;
$$;
