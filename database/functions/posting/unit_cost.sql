-- What one piece of a goods costs at a location, by the goods' own method: as much as its batch did, or the average there.
create or replace function unit_cost(spid text, hw text, GuidPiCi text default '') returns numeric
language plpgsql stable as $$
begin
    return (
        select cost_of(g.jingd, g.hshjj, b.gebjj, p.chbdj, p.hwshl, f.chbdj, g.jj)
        from spkfk g
        left join hwsp p on (p.hw, p.spid) = (unit_cost.hw, g.spid)
        left join spkfjc f on f.spid = g.spid
        left join Store_pihao_pici b on b.GuidPiCi = unit_cost.GuidPiCi and costed_singly(g.chbjs)
        where g.spid = unit_cost.spid);
end $$;
