-- What one piece of a goods costs at a location, by the goods' own method: as much as its batch did, or the average there.
create or replace function unit_cost(spid text, hw text, GuidPiCi text default '') returns numeric
language plpgsql stable as $$
declare
    goods record;
    place record;
    cost numeric;
begin
    select g.chbjs, g.jingd, g.hshjj, g.jj into goods from spkfk g where g.spid = unit_cost.spid;
    if goods.jingd = '联营' then
        return goods.hshjj;
    end if;
    if GuidPiCi <> '' and costed_singly(goods.chbjs) then
        select b.gebjj into cost from Store_pihao_pici b where b.GuidPiCi = unit_cost.GuidPiCi;
    end if;
    if cost is null then
        select p.chbdj, p.hwshl into place from hwsp p where (p.hw, p.spid) = (unit_cost.hw, unit_cost.spid);
        cost := coalesce(nullif(place.chbdj, 0), case when place.hwshl > 0 then 0 end,
                         (select nullif(f.chbdj, 0) from spkfjc f where f.spid = unit_cost.spid), goods.jj, 0);
    end if;
    return cost;
end $$;
