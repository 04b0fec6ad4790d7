-- Whether each batch of an article keeps its own cost; chbjs is the article's method, the shop's counts when it has none.
create or replace function costed_singly(chbjs text) returns boolean
language plpgsql stable as $$
begin
    return coalesce(nullif(chbjs, ''), setting('成本管理', '缺省成本核算方法', '加权移动')) = '个别计价';
end $$;
