-- A line of goods that go back: typed positive, stored negative.
create or replace function negated(line jsonb) returns jsonb
language sql immutable as $$
    select line || coalesce(jsonb_object_agg(f, -line_number(line, f)), '{}')
    from unnest(array['shl', 'je', 'she', 'hsje', 'lshje']) f where line ? f;
$$;
