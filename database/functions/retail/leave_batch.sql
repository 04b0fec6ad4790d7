-- Lines of an open bill whose batch holds too little, since another till was faster, take another one that holds enough. Not
-- those whose pack is known: the cashier has chosen the batch or scanned the trace code, or the drug is controlled. Tells whether
-- the batch is enough for what is left.
create or replace function leave_batch(lshh text, batch text) returns boolean
language plpgsql as $$
declare
    line tmp_pos_mxls;
    other record;
begin
    for line in select * from tmp_pos_mxls l
                where (l.lshh, l.GuidPiCi) = (leave_batch.lshh, batch) and batch <> '' and l.shl > 0 and l.is_xuanpihao <> '是'
                  and l.msfx_TraceCode = '' and l.MaxSaleVolume = 0 order by l.plh desc loop
        select * into other from fuller_batch(lshh, line.plh, line.spid, line.shl, batch);
        if found then
            update tmp_pos_mxls l
            set (GuidPiCi, hw, pihao, sxrq, chbdj)
                = (other.GuidPiCi, other.hw, other.pihao, other.sxrq, unit_cost(line.spid, other.hw, other.GuidPiCi))
            where l.RowID = line.RowID;
            perform price_till_line(lshh, line.plh);
        end if;
    end loop;
    return (select coalesce(sum(l.shl), 0) from tmp_pos_mxls l where (l.lshh, l.GuidPiCi) = (leave_batch.lshh, batch))
           <= coalesce((select b.shl from batches_left b where b.GuidPiCi = batch), 0);
end $$;
