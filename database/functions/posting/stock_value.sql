-- Value and price of a location after an entry that changes its quantity by change and its value by amount.
-- Quantity and value stay together: none without the other, never of different signs.
create or replace function stock_value(had numeric, change numeric, amount numeric, inout value numeric,
                                       inout price numeric)
language plpgsql immutable as $$
declare
    quantity constant numeric := had + change;
begin
    value := value + amount;
    if change > 0 and had <= 0 then
        price := greatest(round(amount / change, 5), 0);
    end if;
    if quantity = 0 then
        value := 0;
    elsif quantity < 0 or (change > 0 and had < 0) then
        value := round(quantity * price, 2);
    elsif value < 0 then
        value := 0;
        price := 0;
    else
        price := round(value / quantity, 5);
    end if;
end $$;
