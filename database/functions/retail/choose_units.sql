-- Lines whose batch holds too little take one that covers them; where none does, the posting spreads them over several.
create or replace function choose_units(lshh text, spid text) returns void
language sql as $$
    update tmp_pos_mxls l
    set GuidPiCi = coalesce(n.GuidPiCi, ''), hw = coalesce(n.hw, ''), pihao = coalesce(n.pihao, ''), sxrq = coalesce(n.sxrq, '')
    from tmp_pos_mxls t
    left join lateral (select b.* from usable_batches('till', t.spid) b where b.shl >= t.shl
                       order by nullif(expiry_day(b.sxrq), ''), b.rq limit 1) n on true
    where (t.lshh, t.spid) = (choose_units.lshh, choose_units.spid) and l.RowID = t.RowID
      and t.shl > coalesce((select b.shl from batches_left b where b.GuidPiCi = t.GuidPiCi), 0);
$$;
