-- A batch of its own for goods that come in; about names its pihao, sxrq, baozhiqi, spbsm and supplier.
-- Where its goods came from is itself, unless about names an older receipt in pici_from.
create or replace function new_batch(GuidPiCi text, spid text, hw text, gebjj numeric, about jsonb) returns text
language plpgsql as $$
declare
    id constant text := coalesce(nullif(new_batch.GuidPiCi, ''), new_guid());
begin
    insert into Store_pihao_pici (GuidPiCi, hw, spid, gebjj, shl, pici_dwID, spbsm, pici_from, pihao, sxrq, baozhiqi,
                                  rq, dangqzht)
    values (id, hw, spid, gebjj, 0, coalesce(nullif(about ->> 'supplier', ''), 'DWI00010000'),
            coalesce(about ->> 'spbsm', ''), coalesce(nullif(about ->> 'pici_from', ''), id),
            coalesce(about ->> 'pihao', ''), coalesce(about ->> 'sxrq', ''),
            coalesce(about ->> 'baozhiqi', ''), to_char(clock_timestamp(), 'yyyy-mm-dd'), '合格');
    return id;
end $$;
