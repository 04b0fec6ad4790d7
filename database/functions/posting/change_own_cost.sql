-- Each pack of a delivery has cost so much more than was known, wherever it lies by now, opened or not, also when
-- its empty batch has been deleted.
create or replace function change_own_cost(goods text, delivery text, change numeric) returns void
language sql as $$
    update Store_pihao_pici b set gebjj = greatest(b.gebjj + round(change / l.units, 5), 0)
    from left_of_delivery(goods, delivery) l where b.GuidPiCi = l.GuidPiCi;
    update removed_batches b set gebjj = greatest(b.gebjj + round(change / coalesce(c.chlxs, 1), 5), 0)
    from removed_batches r left join chlspdymx c on (c.zhhsp_spid, c.chlsp_spid) = (goods, r.spid) and r.spid <> goods
    where b.GuidPiCi = r.GuidPiCi and r.pici_from = delivery;
$$;
