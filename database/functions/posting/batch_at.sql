-- The batch under which a goods lies at a location: the one asked for, or, when that lies elsewhere, the one of the
-- same receipt here, made when it is the first of it. One that was deleted is there again. Null when the batch isn't
-- known.
create or replace function batch_at(GuidPiCi text, spid text, hw text) returns text
language plpgsql as $$
declare
    asked Store_pihao_pici;
    here text;
begin
    select * into asked from Store_pihao_pici b where b.GuidPiCi = batch_at.GuidPiCi;
    if not found then
        delete from removed_batches r where r.GuidPiCi = batch_at.GuidPiCi returning * into asked;
        if not found then
            return null;
        end if;
        insert into Store_pihao_pici select asked.*;
    end if;
    if asked.spid <> batch_at.spid then
        perform refuse(1, goods_label(batch_at.spid) || '的批次属于另一种商品，请重新选择批号');
    end if;
    if asked.hw = batch_at.hw then
        return asked.GuidPiCi;
    end if;
    select b.GuidPiCi into here from Store_pihao_pici b
    where b.spid = batch_at.spid and b.hw = batch_at.hw and b.pici_from = asked.pici_from and b.pihao = asked.pihao
    order by b.GuidPiCi limit 1;
    if here is null then
        here := new_guid();
        insert into Store_pihao_pici (GuidPiCi, hw, spid, gebjj, shl, pici_dwID, spbsm, pici_from, pihao, sxrq,
                                      baozhiqi, rq, dangqzht)
        values (here, batch_at.hw, asked.spid, asked.gebjj, 0, asked.pici_dwID, asked.spbsm, asked.pici_from,
                asked.pihao, asked.sxrq, asked.baozhiqi, asked.rq, asked.dangqzht);
    end if;
    return here;
end $$;
