-- What one piece of a goods costs at a location, as batches_left says of the batches that are there.
create or replace function unit_cost(spid text, hw text, GuidPiCi text default '') returns numeric
language plpgsql stable parallel safe as $$
begin
    return coalesce((select piece_cost(g.jingd, g.jj,
                                       (select b.gebjj from Store_pihao_pici b
                                        where b.GuidPiCi = unit_cost.GuidPiCi and costed_singly(g.chbjs)),
                                       (select s.chbdj from hwsp s where (s.hw, s.spid) = (unit_cost.hw, g.spid)),
                                       (select s.hwshl from hwsp s where (s.hw, s.spid) = (unit_cost.hw, g.spid)),
                                       (select f.chbdj from spkfjc f where f.spid = g.spid))
                     from spkfk g where g.spid = unit_cost.spid), 0);
end $$;
