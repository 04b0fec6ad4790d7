-- The quantity of a line as it was typed: what goes back counts negative by now.
create or replace function typed_quantity(rule S_BillPosting, line tmp_dj_line) returns numeric
language sql immutable as $$
    select line_value(line, rule.shlfld) * case when rule.shlfld = 'shl' then rule.sign else 1 end;
$$;
