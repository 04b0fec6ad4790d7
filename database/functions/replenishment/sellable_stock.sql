-- What can be sold of an article, or of each: more has to be ordered when the rest has expired, is locked or rejected.
create or replace function sellable_stock(article text default null) returns table (spid text, kcshl numeric)
language sql stable as $$
    select b.spid, sum(b.shl)
    from stock_left b
    where (article is null or b.spid = article) and b.here and b.state = '合格'
    group by b.spid;
$$;
