-- A price or an amount with its tax, at a rate in percent.
create or replace function with_tax(net numeric, rate numeric, digits integer default 2) returns numeric
language sql immutable as $$
    select round(net * (1 + coalesce(rate, 0) / 100), digits)
$$;
