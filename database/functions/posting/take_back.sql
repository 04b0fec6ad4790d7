-- Puts the goods of a refunded line back into the batches that the sale took, less what earlier refunds brought,
-- at the cost then issued and corrected since. Answers the cost, negative.
create or replace function take_back(bill pos_mast, line pos_mxls) returns numeric
language plpgsql as $$
declare
    lot record;
    entry record;
    cost numeric := 0;
    open numeric := -line.shl;
    amount numeric := line.je;
    back numeric;
    part numeric;
    about constant jsonb := jsonb_build_object('bm', bill.bm, 'ywy', line.xshy, 'ywyid', line.xshyid,
                                               'username', bill.shky, 'zhy', '零售退货');
begin
    for lot in with rows_of_sale as (
                   select m.djbh, line.sale_plh as plh from retmast m where m.xiaoph = line.sale_xiaoph
                   union all
                   select r.djbh, r.plh from retmxls r where (r.sale_xiaoph, r.sale_plh) = (line.sale_xiaoph,
                           line.sale_plh))
               select k.hw, k.GuidPiCi, sum(k.chkshl) as quantity, sum(k.chkje + later_cost(k.plh)) as worth
               from splsk k join rows_of_sale s on (s.djbh, s.plh) = (k.djbh, k.dj_sn)
               where k.spid = line.spid
               group by k.hw, k.GuidPiCi having sum(k.chkshl) > 0 order by max(k.plh) desc loop
        exit when open <= 0;
        back := least(open, lot.quantity);
        part := case when back = open then amount else round(line.je * back / -line.shl, 2) end;
        select * into entry from move_stock(bill.djbh, line.plh, line.spid, lot.hw, chkshl => -back,
                                            chkje => -round(lot.worth * back / lot.quantity, 2), xshe => part,
                                            GuidPiCi => lot.GuidPiCi, about => about);
        open := open - back;
        amount := amount - part;
        cost := cost + entry.cost;
    end loop;
    if open > 0 then        -- a sale that this database doesn't know
        line.shl := -open;
        line.je := amount;
        cost := cost + take_out(bill, line);
    end if;
    return cost;
end $$;
