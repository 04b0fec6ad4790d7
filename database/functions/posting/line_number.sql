-- A number of a line that was read as JSON; 0 where the line has none.
create or replace function line_number(line jsonb, field text) returns numeric
language sql immutable as $$
    select coalesce(nullif(line ->> field, '')::numeric, 0);
$$;
