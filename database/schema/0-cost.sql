-- What one piece costs: what its own batch did, where the article is costed so, else the average at its location, else
-- that of the shop, else what it is bought for, as always for consignment goods. Stock is valued without tax.
create or replace function piece_cost(jingd text, jj numeric, own numeric, there numeric,
                                      quantity numeric, average numeric)
returns numeric
language sql immutable parallel safe as $$
    select case when jingd = '联营' then jj
                else coalesce(own, nullif(there, 0), case when quantity > 0 then 0 end, nullif(average, 0), jj, 0) end
$$;

-- The shop's method, for articles that have none of their own. Asked of thousands, (select usual_costing()) is worked
-- out only once.
create or replace function usual_costing() returns text
language plpgsql stable parallel safe as $$
begin
    return setting('成本管理', '缺省成本核算方法', '加权移动');
end $$;

-- Whether each batch of an article keeps its own cost; chbjs is the article's method.
create or replace function costed_singly(chbjs text, usual text) returns boolean
language sql immutable parallel safe as $$
    select coalesce(nullif(chbjs, ''), usual) = '个别计价'
$$;
create or replace function costed_singly(chbjs text) returns boolean
language sql stable parallel safe as $$
    select costed_singly(chbjs, usual_costing())
$$;
