-- Price and amounts of a part of a source line; at cost when the source names no price. before: what other parts of it have
-- taken already. Each costs what it adds to the amount of all, so that together they lose no cent.
create or replace function priced(line jsonb, goods jsonb, quantity numeric, cost numeric, before numeric default 0) returns jsonb
language sql immutable as $$
    select jsonb_build_object('shl', quantity, 'shlv', rate, 'hshj', price, 'hsje', with_tax, 'je', without, 'she', with_tax - without,
                              'dj', net_of_tax(price, rate, 5), 'lshje', round(line_number(goods, 'lshj') * quantity, 2),
                              'chbje', round(cost * quantity, 2), 'ml', without - round(cost * quantity, 2))
    from (select line_number(line || jsonb_build_object('shlv', coalesce(line -> 'shlv', goods -> 'shlv')), 'shlv') as rate) r
    cross join lateral (select coalesce((line ->> 'hshj')::numeric, with_tax(cost, rate, 5)) as price) p
    cross join lateral (select round(price * (before + quantity), 2) as whole, round(price * before, 2) as part) a
    cross join lateral (select whole - part as with_tax) w
    cross join lateral (select case when line ? 'hshj' then net_of_tax(whole, rate) - net_of_tax(part, rate)
                                    else round(cost * quantity, 2) end as without) o;
$$;
