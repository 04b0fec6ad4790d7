-- What boxes have cost goes with them when they turn out to be of another batch. before holds the batches of a goods at
-- a location as they were before somebody corrected their quantities.
create or replace function carry_costs(hw text, spid text, before Store_pihao_pici[]) returns void
language sql as $$
    with changes as materialized (
        select coalesce(b.GuidPiCi, a.GuidPiCi) as batch, coalesce(b.shl, 0) as had,
               coalesce(a.shl, 0) - coalesce(b.shl, 0) as more, coalesce(b.gebjj, a.gebjj) as cost
        from unnest(before) b
        full join (select * from Store_pihao_pici p where (p.hw, p.spid) = (carry_costs.hw,
                carry_costs.spid)) a using (GuidPiCi)),
    gone as (select sum(c.more * c.cost) / sum(c.more) as cost from changes c where c.more < 0)
    update Store_pihao_pici p
    set gebjj = round((greatest(c.had, 0) * c.cost + c.more * gone.cost) / (greatest(c.had, 0) + c.more), 5)
    from changes c, gone
    where p.GuidPiCi = c.batch and c.more > 0 and gone.cost is not null;
$$;
