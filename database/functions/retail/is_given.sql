-- Whether an offer gives a line of an open bill away: it is listed at nothing, and nobody saves anything by it.
create or replace function is_given(line tmp_pos_mxls) returns boolean
language sql immutable as $$ select line.dj = 0 and line.ysje = 0 $$;
