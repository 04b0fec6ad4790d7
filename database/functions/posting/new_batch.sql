-- A batch of its own for goods that come in; about names its pihao, sxrq, baozhiqi, spbsm and supplier.
-- Where its goods came from is itself, unless about names an older receipt in pici_from. Who names no date, as a count
-- does that finds boxes where none were, means that of the others with this number.
create or replace function new_batch(GuidPiCi text, spid text, hw text, gebjj numeric, about jsonb) returns text
language plpgsql as $$
declare
    id constant text := coalesce(nullif(new_batch.GuidPiCi, ''), new_guid());
    alike Store_pihao_pici;
begin
    if coalesce(about ->> 'sxrq', '') = '' and about ->> 'pihao' <> '' then
        select * into alike from known_batches b
        where (b.spid, b.pihao) = (new_batch.spid, about ->> 'pihao') and b.sxrq <> '' and not taken_back(b.spid, b.pici_from)
        order by b.rq desc, b.GuidPiCi limit 1;
    end if;
    insert into Store_pihao_pici (GuidPiCi, hw, spid, gebjj, shl, pici_dwID, spbsm, pici_from, pihao, sxrq, baozhiqi,
                                  rq, dangqzht)
    values (id, hw, spid, gebjj, 0, coalesce(nullif(about ->> 'supplier', ''), 'DWI00010000'),
            coalesce(about ->> 'spbsm', ''), coalesce(nullif(about ->> 'pici_from', ''), id),
            coalesce(about ->> 'pihao', ''), coalesce(nullif(about ->> 'sxrq', ''), alike.sxrq, ''),
            coalesce(nullif(about ->> 'baozhiqi', ''), alike.baozhiqi, ''),
            day_in(0), '合格');
    return id;
end $$;
