-- How much of a line leaves the stock; negative when it comes in.
create or replace function leaving(rule S_BillPosting, line tmp_dj_line) returns numeric
language sql immutable as $$
    select line_value(line, rule.shlfld) * case when rule.movement in ('receipt', 'arrive') then -1
                                                when rule.shlfld = 'shl' then 1 else rule.sign end;
$$;
