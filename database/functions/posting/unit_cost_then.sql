-- What a piece cost when the goods of this line were sold or sent; null when nobody knows.
create or replace function unit_cost_then(line jsonb) returns numeric
language sql stable as $$
    select o.chbje / nullif(o.shl, 0) from origin_line(line ->> 'xgdjbh', (line ->> 'recnum')::integer) o
    where o.spid = line ->> 'spid';
$$;
