-- A line of an inspection that failed as a whole: nothing of it goes on, all of it counts as rejected.
create or replace function rejected(line jsonb) returns jsonb
language sql immutable as $$
    select line || jsonb_build_object('shl', 0, 'jshshl', line_number(line, 'shl') + line_number(line, 'jshshl'),
                                      'hsje', 0, 'je', 0, 'she', 0, 'lshje', 0);
$$;
