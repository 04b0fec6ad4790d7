-- Whether the quantities of a type are typed above zero. Opening stock, counts and points go both ways.
create or replace function counts_up(rule S_BillPosting) returns boolean
language sql immutable as $$
    select rule.shlfld <> '' and not rule.bothways;
$$;
