-- When goods go back for one of several prices of their delivery, the others have cost more or less on average than
-- all did before. Single batches see to it themselves.
create or replace function leave_own_cost(line tmp_dj_line, quantity numeric, amount numeric,
                                          reversal boolean) returns void
language plpgsql as $$
declare
    source constant ywmxk := origin_line(line.xgRowGuid);
    lot record;
    rest numeric;
begin
    select b.pici_from, amount - quantity * b.gebjj as excess into lot
    from Store_pihao_pici b join spkfk g using (spid) where b.GuidPiCi = line.GuidPiCi and not costed_singly(g.chbjs);
    if source.djbh is null or lot.excess is null or abs(lot.excess) <= 0.05 then       -- less comes from rounding
        return;
    end if;
    select sum(s.quantity) into rest from standing_prices(source.djbh, source.dj_sn) s;
    if reversal or source.djbh = line.xgdjbh then       -- a slip before has counted them already
        rest := rest + quantity;
    end if;
    if rest > 0 then
        perform change_own_cost(line.spid, lot.pici_from, lot.excess / rest);
    end if;
end $$;
