-- How much a line takes from its source; what an inspection rejects is taken too.
create or replace function taken_by(rule S_BillPosting, line tmp_dj_line) returns numeric
language sql immutable as $$
    select abs(line_value(line, rule.shlfld)) + case when rule.failed = 'rejected' then line.jshshl else 0 end;
$$;
