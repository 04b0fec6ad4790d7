-- A price or an amount without its tax, at a rate in percent.
create or replace function net_of_tax(taxed numeric, rate numeric, digits integer default 2) returns numeric
language sql immutable as $$
    select round(taxed / (1 + coalesce(rate, 0) / 100), digits)
$$;
