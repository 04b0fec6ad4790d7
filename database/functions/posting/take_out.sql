-- Takes the goods of a bill's line out of stock, one ledger row a batch. Answers what they cost.
create or replace function take_out(bill pos_mast, line pos_mxls) returns numeric
language plpgsql as $$
declare
    lot record;
    entry record;
    cost numeric := 0;
    open numeric := line.shl;
    amount numeric := line.je;
    part numeric;
    about constant jsonb := jsonb_build_object('pihao', line.pihao, 'sxrq', line.sxrq, 'bm', bill.bm, 'ywy', line.xshy,
                                               'ywyid', line.xshyid,
                                                 'username', bill.shky, 'zhy', '零售');
begin
    for lot in select * from pick_batches('till', line.spid, line.hw, line.shl, line.GuidPiCi, line.pihao) loop
        part := case when lot.quantity = open then amount else round(line.je * lot.quantity / line.shl, 2) end;
        select * into entry from move_stock(bill.djbh, line.plh, line.spid, lot.place, chkshl => lot.quantity,
                                            xshe => part, GuidPiCi => lot.batch, about => about);
        open := open - lot.quantity;
        amount := amount - part;
        cost := cost + entry.cost;
    end loop;
    return cost;
end $$;
