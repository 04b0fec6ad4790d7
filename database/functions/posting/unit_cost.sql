-- What one piece of a goods costs at a location, as batches_left says of the batches that are there.
create or replace function unit_cost(spid text, hw text, GuidPiCi text default '') returns numeric
language plpgsql stable parallel safe as $$
begin
    return coalesce((select piece_cost(g.jingd, g.hshjj, g.jj,
                                       (select b.gebjj from Store_pihao_pici b
                                        where b.GuidPiCi = unit_cost.GuidPiCi and costed_singly(g.chbjs)),
                              s.chbdj, s.hwshl, f.chbdj)
            from spkfk g
            left join hwsp s on (s.hw, s.spid) = (unit_cost.hw, g.spid)
            left join spkfjc f on f.spid = g.spid
            where g.spid = unit_cost.spid), 0);
end $$;
