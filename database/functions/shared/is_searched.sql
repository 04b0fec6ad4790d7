-- Whether a search for a part of a number, between two days, finds a document. Whoever types the whole number finds it on
-- whatever day.
create or replace function is_searched(djbh text, rq text, typed text, start_rq text, end_rq text) returns boolean
language sql immutable as $$
    select djbh = upper(typed) or rq between start_rq and end_rq and strpos(djbh, upper(typed)) > 0;
$$;
