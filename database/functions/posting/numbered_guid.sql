-- One of many ids that are drawn together: in the order of their numbers, which an index takes much sooner.
create or replace function numbered_guid(first text, number integer) returns text
language sql immutable as $$
    select left(first, 25) || lpad(upper(to_hex(number)), 12, '0') || '}'
$$;
