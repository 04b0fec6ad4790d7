-- An amount or a price as a message shows it: 12.5 is 12.50, 9.9512 keeps its decimals.
create or replace function as_money(amount numeric) returns numeric
language sql immutable as $$
    select round(amount, greatest(2, scale(trim_scale(amount))))
$$;
