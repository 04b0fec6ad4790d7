-- What the tills may still sell of a goods, from whatever batch, and from packs that open by themselves.
create or replace function left_at_till(spid text) returns numeric
language sql stable as $$
    select coalesce(sum(b.shl), 0) - waiting_anywhere(left_at_till.spid)
           + case when setting('零售控制', '启用商品自动拆零', '否') = '是' then units_in_packs(left_at_till.spid) else 0 end
    from usable_batches('till', left_at_till.spid) b;
$$;
