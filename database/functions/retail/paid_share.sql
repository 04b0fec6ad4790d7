-- The part of a sold bill's prices that its rebate left to be paid.
create or replace function paid_share(lshh text) returns numeric
language sql stable as $$
    select coalesce(1 - m.yhje / nullif((select sum(l.sshje) from sold_lines l where l.lshh = m.lshh), 0), 1)
    from sold_bills m where m.lshh = paid_share.lshh;
$$;
