-- How much later documents may take of a stored line in all.
create or replace function wanted_quantity(line jsonb) returns numeric
language sql immutable as $$
    select abs(line_quantity(line)) - line_number(line, 'zuofshl');
$$;
