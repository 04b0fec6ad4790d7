-- Whether each batch of an article keeps its own cost; chbjs is the article's method, the shop's counts when it has none.
create or replace function costed_singly(chbjs text) returns boolean
language plpgsql stable as $$
begin
    return coalesce(nullif(chbjs, ''), setting('成本管理', '缺省成本核算方法', '加权移动')) = '个别计价';
end $$;

-- What one piece costs: as much as its batch did, if that has a cost of its own, or the average at its location, or of all of them.
create or replace function cost_of(jingd text, hshjj numeric, own numeric, here numeric, has numeric, anywhere numeric, jj numeric) returns numeric
language sql immutable as $$
    select case when jingd = '联营' then hshjj
                else coalesce(own, nullif(here, 0), case when has > 0 then 0 end, nullif(anywhere, 0), jj, 0) end
$$;
