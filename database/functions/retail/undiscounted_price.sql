-- What a line of an open bill costs as long as no cashier gives a discount: the list price, or less by an offer.
create or replace function undiscounted_price(line tmp_pos_mxls) returns numeric
language sql immutable as $$
    select case when line.is_gaijia = '是' then line.lshj else least(line.dj, line.lshj) end
$$;
